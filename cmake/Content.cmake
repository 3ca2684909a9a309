# The list of packaged content modules and the stamp of the build, written anew with every build.
add_custom_target(
  modules_index ALL
  COMMAND ${CMAKE_COMMAND} -DASSETS=${CMAKE_SOURCE_DIR}/assets -P ${CMAKE_CURRENT_LIST_DIR}/ModulesIndex.cmake
  COMMAND ${CMAKE_COMMAND} -DASSETS=${CMAKE_SOURCE_DIR}/assets -P ${CMAKE_CURRENT_LIST_DIR}/BuildStamp.cmake
  COMMENT "List of content modules and build stamp" VERBATIM)
add_dependencies(kelbrin_content modules_index)
