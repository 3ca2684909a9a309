# The game's libraries for browsers, compiled from Debian's sources (web/sources.sh) with the few settings they need.
# Nothing asks the system what it can do: there is only one.
set(SOURCES ${CMAKE_BINARY_DIR}/sources CACHE PATH "Where web/sources.sh has put the libraries' sources")
execute_process(COMMAND ${CMAKE_SOURCE_DIR}/web/sources.sh ${SOURCES} COMMAND_ERROR_IS_FATAL ANY)
set(MADE ${CMAKE_BINARY_DIR}/made)  # headers that the libraries' own builds would write

# web_library(<name> <folder> <files that are left out> <files…>): others find its headers in the folder itself.
function(web_library name folder except)
  file(GLOB folder LIST_DIRECTORIES true ${SOURCES}/${folder})
  list(FILTER folder EXCLUDE REGEX "\\.(log|dsc|xz|gz|asc)$")
  list(TRANSFORM ARGN PREPEND ${folder}/)
  file(GLOB files ${ARGN})
  list(FILTER files EXCLUDE REGEX "/[^/]*(${except})[^/]*\\.c$")
  add_library(web_${name} STATIC ${files})
  target_include_directories(web_${name} SYSTEM PUBLIC ${folder} ${MADE}/${name})
  target_compile_options(web_${name} PRIVATE -w -fno-sanitize=all)
  set(${name}_FOLDER ${folder} PARENT_SCOPE)
  file(MAKE_DIRECTORY ${MADE}/${name})
endfunction()

web_library(zlib zlib-* none *.c)
target_compile_definitions(web_zlib PRIVATE HAVE_UNISTD_H)

web_library(png libpng1.6-* pngtest png*.c)
configure_file(${png_FOLDER}/scripts/pnglibconf.h.prebuilt ${MADE}/png/pnglibconf.h COPYONLY)
target_link_libraries(web_png PUBLIC web_zlib)

web_library(jpeg libjpeg-turbo-* "arith|aricom|ext|565|stest|stdhuff|-tj|jpegtran" j*.c)
file(CONFIGURE OUTPUT ${MADE}/jpeg/jconfig.h CONTENT "#define JPEG_LIB_VERSION 62\n#define MEM_SRCDST_SUPPORTED 1\n#define BITS_IN_JSAMPLE 8\n")
file(CONFIGURE OUTPUT ${MADE}/jpeg/jconfigint.h CONTENT "#define BUILD \"\"\n#define INLINE inline\n#define THREAD_LOCAL\n#define PACKAGE_NAME \"\"
#define VERSION \"\"\n#define SIZEOF_SIZE_T 4\n#define HAVE_BUILTIN_CTZL\n#define FALLTHROUGH\n")
file(CONFIGURE OUTPUT ${MADE}/jpeg/jversion.h CONTENT "#define JVERSION \"\"\n#define JCOPYRIGHT \"\"\n#define JCOPYRIGHT_SHORT \"\"\n")

web_library(webp libwebp-* none src/dec/*.c src/dsp/*.c src/utils/*.c)
target_include_directories(web_webp SYSTEM PUBLIC ${webp_FOLDER}/src)

web_library(md libmd-* none src/md5.c src/sha2.c)
target_include_directories(web_md SYSTEM PUBLIC ${md_FOLDER}/include)
file(CONFIGURE OUTPUT ${MADE}/md/config.h CONTENT "\n")

web_library(zip libzip-* "win32|uwp|bzip2|xz|crypto_|winzip" lib/*.c)
target_sources(web_zip PRIVATE ${MADE}/zip/zip_err_str.c)
target_include_directories(web_zip SYSTEM PUBLIC ${zip_FOLDER}/lib)
target_link_libraries(web_zip PUBLIC web_zlib)
set(ZIP_STATIC ON)
set(LIBZIP_TYPES_INCLUDE "#include <inttypes.h>")
foreach(bits 8 16 32 64)
  set(ZIP_INT${bits}_T int${bits}_t)
  set(ZIP_UINT${bits}_T uint${bits}_t)
endforeach()
configure_file(${zip_FOLDER}/cmake-zipconf.h.in ${MADE}/zip/zipconf.h)
file(CONFIGURE OUTPUT ${MADE}/zip/config.h CONTENT "#include \"zipconf.h\"\n#define HAVE_FILENO\n#define HAVE_FSEEKO\n#define HAVE_FTELLO
#define HAVE_LOCALTIME_R\n#define HAVE_SNPRINTF\n#define HAVE_STRCASECMP\n#define HAVE_STRDUP\n#define HAVE_STRTOLL
#define HAVE_STRTOULL\n#define HAVE_STDBOOL_H\n#define HAVE_STRINGS_H\n#define HAVE_UNISTD_H\n#define SIZEOF_OFF_T 8
#define SIZEOF_SIZE_T 4\n#define PACKAGE \"libzip\"\n#define VERSION \"\"\n")
# The texts of its errors stand in comments of its header.
file(STRINGS ${zip_FOLDER}/lib/zip.h errors REGEX "#define ZIP_ER_[A-Z_]+ +[0-9]+ ")
set(texts "")
set(kinds "")
foreach(line ${errors})
  string(REGEX MATCH "/\\* ([NSZ]) (.*) \\*/" found "${line}")
  string(APPEND texts "\"${CMAKE_MATCH_2}\", ")
  string(APPEND kinds "ZIP_ET_${CMAKE_MATCH_1}, ")
endforeach()
string(REGEX REPLACE "ET_N," "ET_NONE," kinds "${kinds}")
string(REGEX REPLACE "ET_S," "ET_SYS," kinds "${kinds}")
string(REGEX REPLACE "ET_Z," "ET_ZLIB," kinds "${kinds}")
file(CONFIGURE OUTPUT ${MADE}/zip/zip_err_str.c CONTENT "#include \"zipint.h\"
const char* const _zip_err_str[] = {${texts}};
const int _zip_nerr_str = sizeof(_zip_err_str) / sizeof(*_zip_err_str);
const int _zip_err_type[] = {${kinds}};\n")

# Of the kinds of fonts only the one that the game has.
web_library(freetype freetype-* none src/autofit/autofit.c src/truetype/truetype.c src/psnames/psnames.c src/sfnt/sfnt.c
            src/smooth/smooth.c src/gzip/ftgzip.c src/base/ftbase.c src/base/ftbbox.c src/base/ftbitmap.c
            src/base/ftdebug.c src/base/ftglyph.c src/base/ftinit.c src/base/ftmm.c src/base/ftstroke.c
            src/base/ftsynth.c src/base/ftsystem.c)
target_include_directories(web_freetype SYSTEM PUBLIC ${freetype_FOLDER}/include)
target_link_libraries(web_freetype PUBLIC web_png)
file(CONFIGURE OUTPUT ${MADE}/freetype/game_modules.h CONTENT "FT_USE_MODULE(FT_Module_Class, autofit_module_class)
FT_USE_MODULE(FT_Driver_ClassRec, tt_driver_class)\nFT_USE_MODULE(FT_Module_Class, psnames_module_class)
FT_USE_MODULE(FT_Module_Class, sfnt_module_class)\nFT_USE_MODULE(FT_Renderer_Class, ft_smooth_renderer_class)\n")
target_compile_definitions(web_freetype PRIVATE FT2_BUILD_LIBRARY FT_CONFIG_OPTION_SYSTEM_ZLIB FT_CONFIG_OPTION_USE_PNG
                                                FT_CONFIG_MODULES_H=<game_modules.h>)

web_library(harfbuzz harfbuzz-* none src/harfbuzz.cc)
target_include_directories(web_harfbuzz SYSTEM PUBLIC ${harfbuzz_FOLDER}/src)
target_compile_definitions(web_harfbuzz PRIVATE HB_TINY)
target_compile_options(web_harfbuzz PRIVATE -fno-rtti)

set(parts "")
foreach(part atomic audio cpuinfo events file haptic joystick libm locale misc power render sensor stdlib thread timer video
             video/yuv2rgb render/software render/opengles2)
  list(APPEND parts src/${part}/*.c)
endforeach()
foreach(part audio filesystem joystick locale misc power video)
  list(APPEND parts src/${part}/emscripten/*.c)
endforeach()
web_library(sdl libsdl2-* none src/*.c ${parts} src/audio/dummy/*.c src/audio/disk/*.c src/sensor/dummy/*.c src/loadso/dlopen/*.c
            src/thread/generic/*.c src/timer/unix/*.c)
target_include_directories(web_sdl SYSTEM PUBLIC ${sdl_FOLDER}/include)
target_compile_definitions(web_sdl PRIVATE SDL_LEAN_AND_MEAN=1)  # it paints no pixels here

# Under the names that the system's libraries have elsewhere. Links and transfers belong to the page; there are no
# threads.
foreach(name Threads::Threads PkgConfig::CORE_LIBS PkgConfig::TRANSPORT_LIBS PkgConfig::ENGINE_LIBS)
  add_library(${name} INTERFACE IMPORTED)
endforeach()
target_link_libraries(PkgConfig::CORE_LIBS INTERFACE web_md web_zip web_zlib)
target_link_libraries(PkgConfig::ENGINE_LIBS INTERFACE web_sdl web_harfbuzz web_freetype web_png web_jpeg web_webp)
