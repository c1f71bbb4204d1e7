# Settings that plug-in, engines, broker, tools and tests must agree on. They reach the code through the generated
# header BuildSettings.h and nowhere else.
set(ENGINE_HANDSHAKE "Fieldlight7" CACHE STRING "11 characters that every engine and the memory broker ask for")
string(LENGTH "${ENGINE_HANDSHAKE}" handshake_length)
if(NOT handshake_length EQUAL 11)
  message(FATAL_ERROR "ENGINE_HANDSHAKE must have 11 characters")
endif()

configure_file(cmake/BuildSettings.h.in generated/BuildSettings.h @ONLY)
