/*
 * Builds calibration data in memory, entry by entry, for tests of code that reads an FCamdata. The
 * calls can be chained, and the writer collects their entries. The first conversion to FCamdata
 * turns them into bytes and keeps the result for later conversions, so entries have to be put in
 * before it.
 */
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "tools/camera/CalibrationWriter.h"

// Calibration data with the entries that a test needs:
//
//     Calibration camera;
//     camera.Put<float>("CaptureISO", {400}).Put<float>("AutoCCMatrix", {3, 3}, nine);
//     GatherParams(camera, ...);
class Calibration {
public:
    Calibration() { Put<float>("", {0}); }  // without any entry it would be no calibration data
    template <class T>
    Calibration& Put(std::string_view name, const std::vector<T>& elements) {
        // A plain list has one dimension: {400} is stored with the sizes {1}.
        return Put<T>(name, {static_cast<uint32_t>(elements.size())}, elements);
    }
    template <class T>
    Calibration& Put(std::string_view name, const std::vector<uint32_t>& sizes, const std::vector<T>& elements) {
        m_Writer.Matrix<T>(name, sizes, elements);
        return *this;
    }
    Calibration& List(std::string_view name,
                      std::initializer_list<std::pair<std::string_view, std::string_view>> pairs) {
        m_Writer.List(name, pairs);
        return *this;
    }
    Calibration& Text(std::string_view name, std::string_view text) {
        m_Writer.Text(name, text);
        return *this;
    }
    operator const FCamdata&() {
        if (!m_pData) {
            m_Buffer = m_Writer.Blocks();
            m_pData = std::make_unique<FCamdata>(m_Buffer.data(), static_cast<unsigned int>(m_Buffer.size()));
        }
        return *m_pData;
    }

private:
    CalibrationWriter m_Writer;
    // Declared before m_pData and so destroyed after it: the bytes that the FCamdata was made from
    // outlive it.
    std::vector<uint8_t> m_Buffer;
    std::unique_ptr<FCamdata> m_pData;
};
