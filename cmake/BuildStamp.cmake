# Writes data/build_stamp.txt: a mark, the time and a number of this build. Without the repository's history
# there is no stamp, and the program calls itself an "editor" build.
#   cmake -DTREE=<packaged tree> -P BuildStamp.cmake
function(git result)
  execute_process(COMMAND git ${ARGN} OUTPUT_VARIABLE answer ERROR_QUIET
                  OUTPUT_STRIP_TRAILING_WHITESPACE)
  set(${result} "${answer}" PARENT_SCOPE)
endfunction()

set(stamp ${TREE}/data/build_stamp.txt)
git(mark rev-parse --short HEAD)
git(number rev-list --count HEAD)
if(mark STREQUAL "" OR number STREQUAL "")
  file(REMOVE ${stamp})
  return()
endif()
# The same sources keep their stamp, so that nothing is packed again.
set(kept "")
if(EXISTS ${stamp})
  file(STRINGS ${stamp} kept)
endif()
list(POP_FRONT kept kept_mark kept_time kept_number)
if(NOT "${kept_mark} ${kept_number}" STREQUAL "${mark} ${number}")
  string(TIMESTAMP time "%s" UTC)
  file(WRITE ${stamp} "${mark}\n${time}\n${number}\n")
endif()
