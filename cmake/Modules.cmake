# add_module(name folder...): a static library of all sources below the folders. Sources in a folder named "entry"
# belong to a product and are left out.
function(add_module name)
  set(sources)
  foreach(folder ${ARGN})
    file(GLOB_RECURSE found RELATIVE ${PROJECT_SOURCE_DIR} CONFIGURE_DEPENDS ${folder}/*.cpp)
    list(APPEND sources ${found})
  endforeach()
  list(FILTER sources EXCLUDE REGEX "/entry/")
  add_library(${name} STATIC ${sources})
  target_link_libraries(${name} PUBLIC flags)
endfunction()

# add_product(name FOLDER where [MODULE module] SOURCES folder-or-file... EXPORTS map): a shared library at
# <where>/<name>.dylib that shows the names of the map and nothing else.
function(add_product name)
  cmake_parse_arguments(P "" "FOLDER;MODULE;EXPORTS" "SOURCES" ${ARGN})
  set(sources)
  foreach(source ${P_SOURCES})
    if(source MATCHES "\\.cpp$")
      list(APPEND sources ${PROJECT_SOURCE_DIR}/${source})
    else()
      file(GLOB found CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${source}/*.cpp)
      list(APPEND sources ${found})
    endif()
  endforeach()
  add_library(${name} MODULE ${sources})
  set_target_properties(${name} PROPERTIES PREFIX "" SUFFIX ".dylib"
    LIBRARY_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/${P_FOLDER}
    LINK_DEPENDS ${PROJECT_SOURCE_DIR}/${P_EXPORTS})
  target_link_libraries(${name} PRIVATE flags)
  if(P_MODULE)
    target_link_libraries(${name} PRIVATE -Wl,--whole-archive ${P_MODULE} -Wl,--no-whole-archive)
  endif()
  target_link_options(${name} PRIVATE -Wl,-Bsymbolic -Wl,--gc-sections
    -Xlinker --version-script=${PROJECT_SOURCE_DIR}/${P_EXPORTS})  # -Wl would end at a comma in the path
  set_property(GLOBAL APPEND PROPERTY PRODUCTS ${name})
endfunction()
