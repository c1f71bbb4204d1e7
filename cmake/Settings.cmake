# Settings that plug-in, engines, broker, tools and tests must agree on. They reach the code through the generated
# header BuildSettings.h and nowhere else.
set(ENGINE_HANDSHAKE "Fieldlight7" CACHE STRING "11 characters that every engine and the memory broker ask for")
string(LENGTH "${ENGINE_HANDSHAKE}" handshake_length)
if(NOT handshake_length EQUAL 11)
  message(FATAL_ERROR "ENGINE_HANDSHAKE must have 11 characters")
endif()

set(OLD_CAMERA_MODELS
    "KESTA A1;KESTA A2;KESTA B1;KESTA B2;KESTA B3;KESTA C1;KESTA C2;KESTA C3;KESTA C4;KESTA C5;KESTA D1;KESTA D2;KESTA D3;KESTA D4;KESTA D5"
    CACHE STRING "15 names, as the cameras that wrote no process version into their files give them, oldest first")
list(LENGTH OLD_CAMERA_MODELS model_count)
if(NOT model_count EQUAL 15)
  message(FATAL_ERROR "OLD_CAMERA_MODELS must have 15 names")
endif()
list(JOIN OLD_CAMERA_MODELS "\", \"" old_camera_models)

set(KEYSTREAM_MULTIPLIER 2045 CACHE STRING "of the generator that scrambles calibration data")
set(KEYSTREAM_ADDEND 40503 CACHE STRING "of the same generator")
set(KEYSTREAM_MODULUS 1048576 CACHE STRING "of the same generator, a multiple of 16")

set(LENS_FOLDER "LensDatabase/Chromatic" CACHE STRING "where lens profiles lie; relative to the application's folder")
set(PROFILE_FOLDER "Profiles" CACHE STRING "where colour profiles lie; relative to the plug-in's folder")

set(BDATA_FOLDER "/Library/Application Support/Adobe/Plug-Ins/CC/Kesta/BData" CACHE STRING
    "where each camera's gains against the mismatch of blue samples lie")

set(VOLUMES_FOLDER "/media" CACHE STRING "where all volumes but the start-up volume are mounted, a folder each")

# The cipher keeps nobody out: whoever has an engine has its key.
set(GPU_KERNEL_DIR "GData" CACHE STRING "where the GPU's programs lie; relative to the engine's folder")
set(GPU_KERNEL_KEY "evening light over still water, and a boat far out" CACHE STRING
    "what their text is enciphered with: 50 characters")
set(GPU_KERNEL_XOR 90 CACHE STRING "of the same cipher: a number up to 255")
string(LENGTH "${GPU_KERNEL_KEY}" key_length)
if(NOT key_length EQUAL 50)
  message(FATAL_ERROR "GPU_KERNEL_KEY must have 50 characters, not ${key_length}")
endif()

configure_file(cmake/BuildSettings.h.in generated/BuildSettings.h @ONLY)
