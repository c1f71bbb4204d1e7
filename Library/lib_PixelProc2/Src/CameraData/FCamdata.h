#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class FPropList;

// One matrix of the calibration data, the last index varying fastest. Its elements lie in the caller's buffer; those
// out of alignment there are copied.
class FCamMatrix {
public:
    enum Type : int32_t { INT16 = 0, INT32 = 1, UINT32 = 2, FLOAT32 = 3, BITS64 = 4, UINT8 = 5, UINT16 = 6, NONE = 7 };

    explicit FCamMatrix(unsigned int dimCount);                // asserts that the count is not 0
    unsigned int GetOffset(const unsigned int* coords) const;  // unchecked
    unsigned int GetDimCount() const { return static_cast<unsigned int>(m_aSizes.size()); }
    unsigned int GetDimSize(unsigned int dim) const { return dim < m_aSizes.size() ? m_aSizes[dim] : 0; }
    uint64_t GetElementCount() const;
    Type GetType() const { return m_eType; }

    // The elements, or null when they are of another type.
    const int16_t* GetDataINT16() const { return GetData<int16_t>(INT16); }
    const int32_t* GetDataINT32() const { return GetData<int32_t>(INT32); }
    const uint32_t* GetDataUINT32() const { return GetData<uint32_t>(UINT32); }
    const float* GetDataFLOAT32() const { return GetData<float>(FLOAT32); }
    const uint8_t* GetDataUINT8() const { return GetData<uint8_t>(UINT8); }
    const uint16_t* GetDataUINT16() const { return GetData<uint16_t>(UINT16); }

private:
    friend class FCamdataImpl;
    template <class T>
    const T* GetData(Type type) const {
        return m_eType == type ? static_cast<const T*>(m_pData) : nullptr;
    }

    Type m_eType = NONE;
    std::vector<unsigned int> m_aSizes;  // outermost first
    const void* m_pData = nullptr;
    std::unique_ptr<unsigned char[]> m_pAligned;  // the copy
};

// A look at decoded calibration data: named matrices, property lists, texts and binary blocks, found without regard to
// ASCII case; the first block of a name decides. The buffer belongs to the caller and must outlive the view. Data of
// the other byte order is converted in place, once. Everything in the buffer is checked here, so that what the
// look-ups answer lies inside it. Look-ups never throw and may run on several threads.
class FCamdata {
public:
    FCamdata(const unsigned char* buffer, unsigned int size);  // throws FException when it is no calibration data
    ~FCamdata();
    FCamdata(const FCamdata&) = delete;
    FCamdata& operator=(const FCamdata&) = delete;

    const FCamMatrix* FindMatrix(const char* name) const;
    // Null unless type, dimension count (0: any) and sizes (null: any) are as asked.
    const FCamMatrix* FindMatrix(const char* name, FCamMatrix::Type type, unsigned int dimCount,
                                 const unsigned int* sizes) const;
    const char* FindTextBlock(const char* name, unsigned int& length) const;
    const unsigned char* FindBinaryBlock(const char* name, unsigned int& length) const;
    bool ReadPropList(const char* name, FPropList* list) const;

private:
    std::unique_ptr<class FCamdataImpl> m_pImpl;
};
