# The game as a web page.
add_executable(kelbrin src/app/kelbrin.cpp web/shim.cpp)
set_target_properties(kelbrin PROPERTIES LINK_DEPENDS ${CMAKE_SOURCE_DIR}/web/page_library.js)
target_link_libraries(kelbrin PRIVATE kelbrin_app)
target_link_options(
  kelbrin PRIVATE
  -O2 -sMIN_WEBGL_VERSION=2 -sMAX_WEBGL_VERSION=2 -sALLOW_MEMORY_GROWTH=1
  -sINITIAL_MEMORY=67108864 -sTOTAL_STACK=1048576
  -sEXPORTED_RUNTIME_METHODS=FS,callMain,ccall
  -sINVOKE_RUN=0 -sFORCE_FILESYSTEM=1 -sGL_SUPPORT_AUTOMATIC_ENABLE_EXTENSIONS=0
  --js-library ${CMAKE_SOURCE_DIR}/web/page_library.js)

# The page around it: build/web/page can be served as it is.
add_custom_target(
  page ALL
  COMMAND python3 web/pack.py ${PACKAGED_TREE} web/start_files.txt ${CMAKE_BINARY_DIR} ${CMAKE_BINARY_DIR}/page
  WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
  COMMENT "Packing the page" VERBATIM)
add_dependencies(page kelbrin modules_index)
