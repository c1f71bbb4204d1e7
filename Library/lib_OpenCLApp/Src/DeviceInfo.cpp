/*
 * Asks an OpenCL device for its properties and keeps the answers for later lookups. SetDeviceInfo
 * walks through the table of questions in order, sends each one through Ask, and stores numbers,
 * texts and work item sizes separately. Number and Text then read from what was stored, and fall
 * back to a default or an empty text without calling the device. The order of the table matters,
 * because some questions need the answers to earlier ones.
 */
#include "Library/lib_OpenCLApp/Src/DeviceInfo.h"

#include <algorithm>

namespace {

// `answer` decides how the reply is fetched and where it is stored. `unasked` is what
// DeviceInfo::Number returns while there is no reply, so it matters only for numbers.
struct Question {
    cl_device_info id;
    const char* name;
    enum { Number, Text, Sizes } answer = Number;
    uint64_t unasked = 0;
    bool isNew = false;  // unknown to devices of version 1.0
};

// Supplies the first two members of a row, the constant and its spelling, so that the name in an
// error message can't differ from the question asked.
#define ASK(name) CL_DEVICE_##name, "CL_DEVICE_" #name
// MAX_WORK_ITEM_DIMENSIONS must come before MAX_WORK_ITEM_SIZES, whose buffer it measures, and
// VERSION before the first row marked as new. New rows belong at the end, since an old device
// stops the walk at the first of them.
constexpr Question kQuestions[] = {
    {ASK(TYPE), Question::Number, CL_DEVICE_TYPE_GPU},
    {ASK(VENDOR_ID)},
    {ASK(PLATFORM)},
    {ASK(MAX_COMPUTE_UNITS)},
    {ASK(MAX_WORK_ITEM_DIMENSIONS)},
    {ASK(MAX_WORK_ITEM_SIZES), Question::Sizes},
    {ASK(MAX_WORK_GROUP_SIZE)},
    {ASK(PREFERRED_VECTOR_WIDTH_CHAR)},
    {ASK(PREFERRED_VECTOR_WIDTH_SHORT)},
    {ASK(PREFERRED_VECTOR_WIDTH_INT)},
    {ASK(PREFERRED_VECTOR_WIDTH_LONG)},
    {ASK(PREFERRED_VECTOR_WIDTH_FLOAT)},
    {ASK(PREFERRED_VECTOR_WIDTH_DOUBLE)},
    {ASK(PREFERRED_VECTOR_WIDTH_HALF)},
    {ASK(MAX_CLOCK_FREQUENCY)},
    {ASK(ADDRESS_BITS)},
    {ASK(MAX_MEM_ALLOC_SIZE)},
    {ASK(IMAGE_SUPPORT)},
    {ASK(MAX_READ_IMAGE_ARGS)},
    {ASK(MAX_WRITE_IMAGE_ARGS)},
    {ASK(IMAGE2D_MAX_WIDTH)},
    {ASK(IMAGE2D_MAX_HEIGHT)},
    {ASK(IMAGE3D_MAX_WIDTH)},
    {ASK(IMAGE3D_MAX_HEIGHT)},
    {ASK(IMAGE3D_MAX_DEPTH)},
    {ASK(MAX_SAMPLERS)},
    {ASK(MAX_PARAMETER_SIZE)},
    {ASK(MEM_BASE_ADDR_ALIGN)},
    {ASK(MIN_DATA_TYPE_ALIGN_SIZE)},
    {ASK(SINGLE_FP_CONFIG), Question::Number, CL_FP_ROUND_TO_NEAREST | CL_FP_INF_NAN},
    {ASK(DOUBLE_FP_CONFIG), Question::Number, 63},
    {ASK(GLOBAL_MEM_CACHE_TYPE)},
    {ASK(GLOBAL_MEM_CACHELINE_SIZE)},
    {ASK(GLOBAL_MEM_CACHE_SIZE)},
    {ASK(GLOBAL_MEM_SIZE)},
    {ASK(MAX_CONSTANT_BUFFER_SIZE)},
    {ASK(MAX_CONSTANT_ARGS)},
    {ASK(LOCAL_MEM_TYPE), Question::Number, CL_LOCAL},
    {ASK(LOCAL_MEM_SIZE)},
    {ASK(ERROR_CORRECTION_SUPPORT)},
    {ASK(PROFILING_TIMER_RESOLUTION)},
    {ASK(ENDIAN_LITTLE)},
    {ASK(AVAILABLE)},
    {ASK(COMPILER_AVAILABLE)},
    {ASK(EXECUTION_CAPABILITIES), Question::Number, CL_EXEC_KERNEL},
    {ASK(QUEUE_PROPERTIES)},
    {ASK(NAME), Question::Text},
    {ASK(VENDOR), Question::Text},
    {CL_DRIVER_VERSION, "CL_DRIVER_VERSION", Question::Text},
    {ASK(PROFILE), Question::Text},
    {ASK(VERSION), Question::Text},
    {ASK(EXTENSIONS), Question::Text},
    {ASK(NATIVE_VECTOR_WIDTH_CHAR), Question::Number, 0, true},
    {ASK(NATIVE_VECTOR_WIDTH_SHORT), Question::Number, 0, true},
    {ASK(NATIVE_VECTOR_WIDTH_INT), Question::Number, 0, true},
    {ASK(NATIVE_VECTOR_WIDTH_LONG), Question::Number, 0, true},
    {ASK(NATIVE_VECTOR_WIDTH_FLOAT), Question::Number, 0, true},
    {ASK(NATIVE_VECTOR_WIDTH_DOUBLE), Question::Number, 0, true},
    {ASK(NATIVE_VECTOR_WIDTH_HALF), Question::Number, 0, true},
    {ASK(HOST_UNIFIED_MEMORY), Question::Number, 0, true},
    {ASK(OPENCL_C_VERSION), Question::Text, 0, true},
};
#undef ASK

// The number in "OpenCL <number> <whatever the vendor adds>".
std::string VersionNumber(const std::string& text) {
    // In "OpenCL 1.2 abc" the first space is at 6 and the next at 10, so three characters from 7
    // give "1.2". Without a second space the rest of the text is taken. Clamping to the size keeps
    // substr from throwing on a text without any space, and an empty text gives an empty number.
    const size_t start = std::min(text.find(' '), text.size());
    return text.substr(std::min(start + 1, text.size()), text.find(' ', start + 1) - start - 1);
}

int Ask(cl_device_id device, cl_device_info question, const std::string& name, size_t size, void* answer,
        size_t* needed) {
    const int status = FindOpenCL()->GetDeviceInfo(device, question, size, answer, needed);
    CheckOpenCLStatus(status, "clGetDeviceIDs(" + name + ") failed");
    return status;
}

}  // namespace

// Asks twice: first for the size alone, then for the text into a buffer of that size. The size
// includes the closing zero, which c_str() cuts off again. `text` changes only on success.
int AskDevice(cl_device_id device, cl_device_info question, const std::string& name, std::string& text) {
    size_t size = 0;
    if (const int status = Ask(device, question, name, 0, nullptr, &size); status != CL_SUCCESS) return status;
    std::string answer(size, '\0');
    const int status = Ask(device, question, name, size, answer.data(), nullptr);
    if (status == CL_SUCCESS) text = answer.c_str();
    return status;
}

// The question needs a row in kQuestions, because the default is read from there. Before any
// answer, for instance, CL_DEVICE_LOCAL_MEM_TYPE gives CL_LOCAL.
uint64_t DeviceInfo::Number(cl_device_info question) const {
    const auto answer = m_Numbers.find(question);
    return answer != m_Numbers.end() ? answer->second : std::ranges::find(kQuestions, question, &Question::id)->unasked;
}

std::string DeviceInfo::Text(cl_device_info question) const {
    const auto answer = m_Texts.find(question);
    return answer != m_Texts.end() ? answer->second : std::string();
}

// Stops at the first failure and returns its status; answers stored up to then remain, and later
// questions keep their defaults.
int DeviceInfo::SetDeviceInfo(cl_device_id device) {
    for (const Question& question : kQuestions) {
        // Compares as text, which is enough to put "1.1", "1.2" or "3.0" behind "1.0". For an old
        // device, or one with an unreadable version, leaving early is a success: the new numbers
        // stay at 0 and the C version stays empty.
        if (question.isNew && !(VersionNumber(Text(CL_DEVICE_VERSION)) > "1.0")) return CL_SUCCESS;
        int status = CL_SUCCESS;
        switch (question.answer) {
            case Question::Number: {
                uint64_t number = 0;  // shorter answers fill its low bytes
                status = Ask(device, question.id, question.name, sizeof number, &number, nullptr);
                if (status == CL_SUCCESS) m_Numbers[question.id] = number;
                break;
            }
            case Question::Text:
                // The index creates the entry before the call, so a failed question leaves an
                // empty text on a first run, just what Text returns for a missing one.
                status = AskDevice(device, question.id, question.name, m_Texts[question.id]);
                break;
            case Question::Sizes: {
                // Three dimensions make room for three size_t values, 24 bytes on a 64-bit host.
                // The count has been answered by now, as a failure there would have ended the
                // loop.
                std::vector<size_t> sizes(Number(CL_DEVICE_MAX_WORK_ITEM_DIMENSIONS));
                status = Ask(device, question.id, question.name, sizes.size() * sizeof(size_t), sizes.data(), nullptr);
                if (status == CL_SUCCESS) m_MaxWorkItemSizes = sizes;
                break;
            }
        }
        if (status != CL_SUCCESS) return status;
    }
    return CL_SUCCESS;
}
