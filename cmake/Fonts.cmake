# The fonts of the packaged tree are copied from the system's font packages, not kept in the repository:
# fonts-roboto-unhinted, fonts-dejavu-core, fonts-noto-color-emoji.
set(FONT_SOURCES /usr/share/fonts/truetype)
set(FONTS
    "text.ttf=roboto/unhinted/RobotoCondensed-Regular.ttf"
    "text_bold.ttf=roboto/unhinted/RobotoCondensed-Bold.ttf"
    "signs.ttf=dejavu/DejaVuSans-Bold.ttf"
    "emoji.ttf=noto/NotoColorEmoji.ttf")
file(MAKE_DIRECTORY ${CMAKE_SOURCE_DIR}/assets/fonts)
foreach(font ${FONTS})
  string(REPLACE "=" ";" font ${font})
  list(GET font 0 name)
  list(GET font 1 source)
  if(EXISTS ${FONT_SOURCES}/${source})
    file(COPY_FILE ${FONT_SOURCES}/${source} ${CMAKE_SOURCE_DIR}/assets/fonts/${name} ONLY_IF_DIFFERENT)
  elseif(NOT EXISTS ${CMAKE_SOURCE_DIR}/assets/fonts/${name})
    message(FATAL_ERROR "The font ${FONT_SOURCES}/${source} is missing: install the packages named in "
                        "cmake/Fonts.cmake.")
  endif()
endforeach()
