# Headers that nearly every source needs are read once a build instead of once a file: a third of the compiling time.
#
# A precompiled header is the "object" of a small target of its own. The compiler's cache knows it by a sum beside it,
# so that all clones share what they compile with it; the header itself names this clone's files and stays out of the
# cache.

# precompile(<name> <header> [options…]): for targets that are compiled with these further options.
function(precompile name header)
  add_library(${name} OBJECT ${header})
  set_source_files_properties(${header} PROPERTIES LANGUAGE CXX)
  set_target_properties(${name} PROPERTIES CXX_COMPILER_LAUNCHER "")
  # Packages bring headers with times of their own, so only a changed content counts as a change.
  target_compile_options(${name} PRIVATE -x c++-header -fpch-validate-input-files-content ${ARGN})
  set(made CMakeFiles/${name}.dir/${header}.o)
  file(SHA256 ${CMAKE_SOURCE_DIR}/${header} sum)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/${made}.sum CONTENT "${sum} ${ARGN}")
  set_property(TARGET ${name} PROPERTY PRECOMPILED ${made})
endfunction()

# The options must be those that the header was compiled with, or the compiler refuses it.
function(use_precompiled target name)
  get_target_property(header ${name} PRECOMPILED)
  get_target_property(sources ${target} SOURCES)
  set_property(SOURCE ${sources} APPEND PROPERTY OBJECT_DEPENDS ${CMAKE_BINARY_DIR}/${header})
  target_compile_options(${target} PRIVATE -include-pch ${header})
endfunction()

precompile(std_headers cmake/std_headers.h)
if(KELBRIN_TESTS)
  find_package(GTest REQUIRED)
  precompile(test_headers cmake/test_headers.h -fPIE)
  target_link_libraries(test_headers PRIVATE GTest::gtest)
endif()
