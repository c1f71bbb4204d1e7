#pragma once

#include "VRF_ReadLib/cross/SetAdjustmentParameters.h"

// What an engine has been told of a file's settings. It keeps them, so each develop tells only what is new.
class SentSettings {
public:
    // Marks the fields that the engine needs: all that it offers for the first develop of a purpose, then what changed.
    void MarkNews(tagAdjustmentParameters& record, const tagDllCapabilityData& capability, uint32_t purpose) const {
        if (m_purposes >> purpose & 1) {
            MarkChangedFields(record, m_record);
        } else {
            AdjustmentParametersManagementBitFirstGeneration(record, capability);
        }
    }
    void Sent(const tagAdjustmentParameters& record, uint32_t purpose) {
        m_record = record;
        m_purposes |= 1u << purpose;
    }

private:
    tagAdjustmentParameters m_record;
    uint32_t m_purposes = 0;  // a bit for each that has been developed for
};
