# The plots of the painted base stand in a packaged file. The compiler gets their names, so that a building without a
# place there does not compile (src/terrain/layout.cpp).
set(layout ${CMAKE_SOURCE_DIR}/assets/iso_v2/base_map/layout.json)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${layout})
file(READ ${layout} text)
string(JSON count LENGTH "${text}" slots)
set(names "")
math(EXPR last "${count} - 1")
foreach(place RANGE ${last})
  string(JSON name MEMBER "${text}" slots ${place})
  string(APPEND names "    \"${name}\",\n")
endforeach()
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/made/painted_plots.h
     CONTENT "#include <string_view>\n\ninline constexpr std::string_view PAINTED_PLOTS[] = {\n${names}};\n" @ONLY)
target_include_directories(kelbrin_terrain PRIVATE ${CMAKE_BINARY_DIR}/made)
