# How everything is compiled, and the two functions that turn folders into libraries and programs.
set(CMAKE_CXX_STANDARD 23)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
if(NOT EMSCRIPTEN)
  set(CMAKE_POSITION_INDEPENDENT_CODE ON)
endif()
if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE Release)
endif()

add_compile_options(-Wall -Wextra -Wno-missing-field-initializers)
# GCC 12's own std::stable_sort uses what it declares deprecated.
add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-Wno-deprecated-declarations>)
# Server and client must compute the same numbers, so multiply and add stay two roundings.
add_compile_options(-ffp-contract=off)
# Saved games and messages may hold any number: sums over them wrap around instead of being undefined.
add_compile_options(-fwrapv)
# Errors are values: browsers are built without exceptions, so nothing may rely on them.
add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-fno-exceptions>)
if(NOT EMSCRIPTEN)
  add_link_options(-fuse-ld=lld)
endif()
set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1")
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1")
if(EMSCRIPTEN)
  # A smaller program comes sooner, and browsers compile it as it runs.
  set(CMAKE_CXX_FLAGS_RELEASE "-Os -g1")
  set(CMAKE_C_FLAGS_RELEASE "-Os")
endif()
if(CMAKE_BUILD_TYPE STREQUAL "Debug")
  add_compile_definitions(KELBRIN_DEBUG=1)
endif()
if(KELBRIN_WERROR)
  add_compile_options(-Werror)
endif()
if(KELBRIN_SANITIZE)
  add_compile_options(-fsanitize=${KELBRIN_SANITIZE} -fno-sanitize-recover=undefined
                      -fno-omit-frame-pointer)
  add_link_options(-fsanitize=${KELBRIN_SANITIZE})
endif()

add_compile_definitions(KELBRIN_VERSION="${PROJECT_VERSION}")

# In browsers name_web.cpp takes the place of name.cpp, and these have no place at all.
set(NATIVE_ONLY "/(certificate|enet_address|enet_link|ice_check|ip_socket|lobby|name_lookup|rtc_port|secure_sockets|tls)\\.cpp$")
function(choose_sources list)
  set(sources ${${list}})
  set(web ${sources})
  list(FILTER web INCLUDE REGEX "_web\\.cpp$")
  if(EMSCRIPTEN)
    list(FILTER sources EXCLUDE REGEX ${NATIVE_ONLY})
    list(TRANSFORM web REPLACE "_web\\.cpp$" ".cpp")
  endif()
  if(web)
    list(REMOVE_ITEM sources ${web})
  endif()
  set(${list} ${sources} PARENT_SCOPE)
endfunction()

include(Precompiled)

# src/<name>/**.cpp becomes the library kelbrin_<name>; a folder without sources yet only passes on
# what it may use.
function(kelbrin_library name)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${name}/*.cpp)
  choose_sources(sources)
  if(sources)
    add_library(kelbrin_${name} STATIC ${sources})
    target_include_directories(kelbrin_${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(kelbrin_${name} PUBLIC ${ARGN})
    use_precompiled(kelbrin_${name} std_headers)
  else()
    add_library(kelbrin_${name} INTERFACE)
    target_include_directories(kelbrin_${name} INTERFACE ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(kelbrin_${name} INTERFACE ${ARGN})
  endif()
endfunction()

# src/app/<program>.cpp becomes a program. Its first line names what it links:
#   // links: server
function(kelbrin_programs)
  file(GLOB mains CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/app/*.cpp)
  foreach(main ${mains})
    get_filename_component(name ${main} NAME_WE)
    string(REPLACE "kelbrin_" "kelbrin-" program ${name})
    file(STRINGS ${main} first LIMIT_COUNT 1)
    string(REGEX REPLACE "^// links: *" "" links "${first}")
    string(REPLACE " " ";kelbrin_" links "kelbrin_${links}")
    add_executable(${program} ${main})
    target_link_libraries(${program} PRIVATE ${links})
    # The dynamic linker must find our socket functions before the ENet library's own.
    set_target_properties(${program} PROPERTIES ENABLE_EXPORTS ON RUNTIME_OUTPUT_DIRECTORY
                                                ${CMAKE_BINARY_DIR}/bin)
  endforeach()
endfunction()
