# One set of flags for all code: every preset must compute the same bits, so nothing here may let the compiler
# contract, reorder or assume away floating-point arithmetic.
set(SANITIZER "" CACHE STRING "sanitizers to build with: address,undefined or thread")

set(CMAKE_CXX_FLAGS_RELEASE "-O3")
set(CMAKE_CXX_FLAGS_DEBUG "-O0 -g")
set(CMAKE_CXX_FLAGS_SANITIZE "-O1 -g1 -fno-omit-frame-pointer")

add_library(flags INTERFACE)
target_include_directories(flags INTERFACE ${PROJECT_SOURCE_DIR} ${PROJECT_BINARY_DIR}/generated)
target_compile_options(flags INTERFACE
  -Wall -Wextra -Wshadow -Wnon-virtual-dtor -Wno-unused-parameter
  -march=x86-64-v3 -ffp-contract=off -fno-math-errno -fno-trapping-math)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  # Static variables of templates would otherwise be shared between the two engines of one process.
  target_compile_options(flags INTERFACE -fno-gnu-unique)
endif()
if(SANITIZER)
  # A newer compiler than ours may warn of more. That must not keep anybody from building a release.
  target_compile_options(flags INTERFACE -fsanitize=${SANITIZER} -fno-sanitize-recover=all -Werror)
  target_link_options(flags INTERFACE -fsanitize=${SANITIZER})
  if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    target_compile_options(flags INTERFACE -Wno-maybe-uninitialized)  # misled by the sanitizers' own code
  endif()
endif()
# So that the loader of an older processor refuses our files, which would end their host with an illegal instruction.
target_link_options(flags INTERFACE LINKER:-z,x86-64-v3 LINKER:--as-needed)
find_package(Threads REQUIRED)
target_link_libraries(flags INTERFACE Threads::Threads ${CMAKE_DL_LIBS})
