# The packaged tree of a build, PACKAGED_TREE: the repository's assets/ by links, and beside them what no repository
# keeps: the system's fonts, the list of content modules and the stamp of the build. Programs find it above their own
# folder; whoever packs them copies it with the links resolved.
set(PACKAGED_TREE ${CMAKE_BINARY_DIR}/assets)

file(GLOB entries CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/assets ${CMAKE_SOURCE_DIR}/assets/*
     ${CMAKE_SOURCE_DIR}/assets/data/*)
list(REMOVE_ITEM entries data)
file(MAKE_DIRECTORY ${PACKAGED_TREE}/data ${PACKAGED_TREE}/fonts)
foreach(entry ${entries})
  file(CREATE_LINK ${CMAKE_SOURCE_DIR}/assets/${entry} ${PACKAGED_TREE}/${entry} SYMBOLIC)
endforeach()

# From fonts-roboto-unhinted, fonts-dejavu-core and fonts-noto-color-emoji.
set(FONT_SOURCES /usr/share/fonts/truetype)
set(FONTS
    "text.ttf=roboto/unhinted/RobotoCondensed-Regular.ttf"
    "text_bold.ttf=roboto/unhinted/RobotoCondensed-Bold.ttf"
    "signs.ttf=dejavu/DejaVuSans-Bold.ttf"
    "emoji.ttf=noto/NotoColorEmoji.ttf")
foreach(font ${FONTS})
  string(REPLACE "=" ";" font ${font})
  list(GET font 0 name)
  list(GET font 1 source)
  if(NOT EXISTS ${FONT_SOURCES}/${source})
    message(FATAL_ERROR "The font ${FONT_SOURCES}/${source} is missing: install the packages named in "
                        "cmake/PackagedTree.cmake.")
  endif()
  file(COPY_FILE ${FONT_SOURCES}/${source} ${PACKAGED_TREE}/fonts/${name} ONLY_IF_DIFFERENT)
endforeach()

# Written anew with every build.
add_custom_target(
  modules_index ALL
  COMMAND ${CMAKE_COMMAND} -DTREE=${PACKAGED_TREE} -P ${CMAKE_CURRENT_LIST_DIR}/ModulesIndex.cmake
  COMMAND ${CMAKE_COMMAND} -DTREE=${PACKAGED_TREE} -P ${CMAKE_CURRENT_LIST_DIR}/BuildStamp.cmake
  WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
  COMMENT "List of content modules and build stamp" VERBATIM)
add_dependencies(kelbrin_content modules_index)
