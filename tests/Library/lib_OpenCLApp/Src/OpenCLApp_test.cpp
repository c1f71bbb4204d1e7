/*
 * Tests the base of the OpenCL library: choosing a device, building programs from text and from
 * binaries, the log, the names of errors, waiting for events and reading enciphered program files.
 * The queries for a device share the global openCLApp and the layer of PretendGPU, where the test
 * sets how much memory there is and whether there is a device at all, so IsAvailable cleans the
 * context before it asks.
 */
#include "Library/lib_OpenCLApp/Src/OpenCLApp.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "Library/lib_OpenCLApp/Src/GPUAvailable.h"
#include "Library/lib_OpenCLApp/Src/GPULog.h"
#include "Library/lib_OpenCLApp/Src/KernelCipher.h"
#include "tests/kit/TempFolder.h"
#include "tests/kit/TestGPU.h"

namespace {

uint8_t IsAvailable(int8_t platform, int8_t device) {
    openCLApp.CleanContext();
    // The result starts at 7, neither yes nor no, so a check that didn't set it would show.
    FPixelProc2::GPUAvailableParams params = {7, device, platform};
    CheckGPUAvailable(params, "");
    return params.result;
}

TEST(OpenCLApp, TakesADeviceThatIsThereAndHasTheMemory) {
    OpenCLLayer& layer = PretendGPU();
    EXPECT_EQ(IsAvailable(0, 0), 1);
    EXPECT_NE(openCLApp.GetDeviceInfo().Text(CL_DEVICE_NAME), "");
    EXPECT_EQ(openCLApp.GetDeviceInfo().MaxWorkItemSizes().size(), 3u);

    EXPECT_EQ(contex_initialized, 1);
    // Asked again without cleaning, the check counts up to 2; a refusal puts the count back to 0.
    FPixelProc2::GPUAvailableParams again = {0, 0, 0};
    CheckGPUAvailable(again, "");
    EXPECT_EQ(contex_initialized, 2);

    EXPECT_EQ(IsAvailable(0, 1), 0);
    EXPECT_EQ(contex_initialized, 0);
    EXPECT_EQ(IsAvailable(0, -1), 0);
    EXPECT_EQ(IsAvailable(9, 0), 0);
    // Exactly 1,000,000,000 bytes are too few; one more is enough.
    layer.memory = 1'000'000'000;
    EXPECT_EQ(IsAvailable(0, 0), 0);
    layer.memory = 1'000'000'001;
    EXPECT_EQ(IsAvailable(0, 0), 1);
    layer.memory = 0;
    layer.noDevice = true;
    EXPECT_EQ(IsAvailable(0, 0), 0);
    layer.noDevice = false;
    EXPECT_EQ(layer.contexts, 0);
}

GPUProgram Compile(OpenCLApp& app, const std::string& source) {
    KernelFile file;
    file.m_source = source;
    GPUProgram program;
    const int status = app.CreateProgramWithSource(program, file);
    EXPECT_EQ(status == CL_SUCCESS, program != nullptr);
    return program;
}

TEST(OpenCLApp, BuildsProgramsFromTextAndFromWhatADeviceMadeOfIt) {
    OpenCLApp& app = TestGPU();
    EXPECT_FALSE(Compile(app, "kernel void Broken(global float* x) { x[0] = ; }"));
    const GPUProgram program = Compile(app, "kernel void Two(global float* x) { x[0] = 2; }");
    ASSERT_TRUE(program);
    const TempFolder folder;
    const std::string plain = folder.Path("Three.cl");
    GPUProgram again;
    EXPECT_EQ(app.LoadSourceProgam(plain, again), KernelFile::NOT_READABLE);
    // The temporary stream closes at the end of this statement, so the text is in the file before
    // it is loaded.
    std::ofstream(plain) << "kernel void Three(global float* x) { x[0] = 3; }";
    EXPECT_EQ(app.LoadSourceProgam(plain, again), 0);
    EXPECT_TRUE(again);

    uint64_t size = 0;
    ASSERT_EQ(FindOpenCL()->GetProgramInfo(program.get(), CL_PROGRAM_BINARY_SIZES, sizeof size, &size, nullptr), 0);
    std::string code(size, '\0');
    // OpenCL fills an array of pointers, one for each device, so it is given the address of the
    // pointer and the pointer's size, not the code's.
    char* place = code.data();
    ASSERT_EQ(FindOpenCL()->GetProgramInfo(program.get(), CL_PROGRAM_BINARIES, sizeof place, &place, nullptr), 0);
    KernelFile file;
    file.m_binaryFileName = folder.Path("Two");
    // The file holds a count, the device and the length of its code, then the code.
    // WriteBinaryFile adds to what is there, so the old file has to go first.
    const auto write = [&](uint64_t count, uint64_t length) {
        const uint64_t head[] = {count, reinterpret_cast<uint64_t>(app.GetDevice()), length};
        std::filesystem::remove(file.m_binaryFileName);
        EXPECT_EQ(KernelFile::WriteBinaryFile(file.m_binaryFileName, head, sizeof head), 0);
        EXPECT_EQ(KernelFile::WriteBinaryFile(file.m_binaryFileName, code.data(), code.size()), 0);
        return file.LoadBinaryFile();
    };
    EXPECT_EQ(write(1, size + 1), KernelFile::NOT_READABLE);
    // At 16 bytes for a device and a length, 2^60 entries take 2^64 bytes, which wraps round to 0
    // in 64 bits; the count must be refused all the same.
    EXPECT_EQ(write(uint64_t{1} << 60, size), KernelFile::NOT_READABLE);
    EXPECT_EQ(write(1, size), 0);
    again.reset();
    EXPECT_EQ(app.CreateProgramWithBinary(again, file), 0);
    EXPECT_TRUE(again);
    EXPECT_EQ(KernelFile::WriteBinaryFile(folder.Path("none/Two"), "", 0), KernelFile::NOT_WRITABLE);
}

TEST(GPULog, EndsALineThatIsTooLong) {
    const TempFolder folder;
    SetGPULogPath(folder.Path("log"));
    // 3000 characters and a newline: the line is cut to 2046 but keeps its newline, or the next
    // would run on in it.
    GPULog("%3000d\n", 1);
    GPULog("the next\n");
    SetGPULogPath("");
    std::ifstream log(folder.Path("log"));
    std::string line;
    for (const size_t length : {2046u, 8u}) {
        ASSERT_TRUE(std::getline(log, line));
        EXPECT_EQ(line.size(), std::string("12/31/26 12:00:00 ").size() + length);
    }
}

TEST(OpenCLLibrary, NamesFailures) {
    // -20 lies in the gap between the two blocks of OpenCL's codes, and -64 after the last that
    // has a name here; both still count as failures and give -200.
    const std::pair<int, const char*> cases[] = {{0, "unknown error code"},
                                                 {-1, "CL_DEVICE_NOT_FOUND"},
                                                 {-11, "CL_BUILD_PROGRAM_FAILURE"},
                                                 {-14, "CL_EXEC_STATUS_ERROR_FOR_EVENTS_IN_WAIT_LIST"},
                                                 {-20, "unknown error code"},
                                                 {-30, "CL_INVALID_VALUE"},
                                                 {-63, "CL_INVALID_GLOBAL_WORK_SIZE"},
                                                 {-64, "unknown error code"}};
    for (const auto& [status, name] : cases) {
        EXPECT_STREQ(GetOpenCLErrorCodeStr(status), name);
        EXPECT_EQ(CheckOpenCLStatus(status, "test"), status == 0 ? 0 : -200);
    }
}

TEST(OpenCLLibrary, WaitsForAnEvent) {
    const OpenCLApp& app = TestGPU();
    const OpenCLFunctions& cl = *FindOpenCL();
    const GPUQueue queue(cl.CreateCommandQueue(app.GetContext(), app.GetDevice(), 0, nullptr));
    std::vector<int> from(1 << 20, 7), to(from.size());
    const size_t start[3] = {}, size[3] = {sizeof(int) * from.size(), 1, 1};
    const GPUMemory buffer(cl.CreateBuffer(app.GetContext(), CL_MEM_COPY_HOST_PTR, size[0], from.data(), nullptr));
    cl_event event = nullptr;
    // The read doesn't block, so the target is filled for certain only once the wait below is
    // over. Pitches of 0 mean rows without gaps.
    ASSERT_EQ(cl.EnqueueReadBufferRect(queue.get(), buffer.get(), CL_FALSE, start, start, size, 0, 0, 0, 0, to.data(),
                                       0, nullptr, &event),
              0);
    EXPECT_EQ(WaitForEventRelease(&event), 0);
    EXPECT_EQ(to, from);
    cl.ReleaseEvent(event);
    event = nullptr;
    EXPECT_EQ(WaitForEventRelease(&event), CL_INVALID_EVENT);
}

TEST(KernelFile, ReadsWhatTheBuildEnciphered) {
    const TempFolder folder;
    std::string text = "a program longer than the key, with every byte:";
    for (int i = 0; i < 256; ++i) text += static_cast<char>(i);
    KernelFile file;
    EXPECT_EQ(file.LoadSourceFile(), KernelFile::NOT_NAMED);
    file.m_sourceFileName = folder.Path("program");
    EXPECT_EQ(file.LoadSourceFile(), KernelFile::NOT_READABLE);
    file.m_sourceFileName = folder.Path();
    EXPECT_EQ(file.LoadSourceFile(), KernelFile::NOT_READABLE);
    file.m_sourceFileName = folder.Path("program");
    const std::string bytes = Encipher(text);
    EXPECT_EQ(bytes.find("program"), bytes.npos);
    // Binary, as the bytes may include line ends that text mode would change on some platforms.
    std::ofstream(file.m_sourceFileName, std::ios::binary) << bytes;
    EXPECT_EQ(file.LoadSourceFile(), 0);
    EXPECT_EQ(file.m_source, text);
}

}  // namespace
