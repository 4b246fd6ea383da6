# Flags of all targets. OV_TEST_OPTIONS are for the tests' own sources: with a sanitizer they are compiled without
# optimisation, in two thirds of the time.
set(OV_TEST_OPTIONS "")
add_compile_options(-Wall -Wextra -Werror -Wno-missing-field-initializers $<$<CXX_COMPILER_ID:GNU>:-Wshadow=local>)
# Programs get this flag, too, since a precompiled header serves only objects with the same flags.
add_compile_options(-fPIC)
# Interfaces that are called by slot have no virtual destructor. clang warns even when the deleted type is the real one.
add_compile_options($<$<CXX_COMPILER_ID:Clang>:-Wno-delete-non-abstract-non-virtual-dtor>)
# Records are read from bytes of files and messages and from typed cells of the value layer.
add_compile_options(-fno-strict-aliasing -fno-semantic-interposition)

if(OV_KIND STREQUAL release)
  add_compile_options(-O2 -g1)
elseif(OV_KIND STREQUAL debug)
  add_compile_options(-Og -g)
elseif(OV_KIND STREQUAL asan)
  set(checks address,undefined)
  add_compile_options(-O1 -g1 -fno-omit-frame-pointer -fsanitize=fuzzer-no-link,${checks}
                      -fno-sanitize-recover=undefined -fno-sanitize=alignment,function,vptr)
  add_link_options(-fsanitize=${checks})
  add_compile_definitions(__SANITIZE_ADDRESS__)  # g++ defines this itself
  set(OV_TEST_OPTIONS -O0)
  link_libraries(atomic)  # clang calls this library for records of 8 bytes
elseif(OV_KIND STREQUAL tsan)
  add_compile_options(-O1 -g1 -fno-omit-frame-pointer -fsanitize=thread)
  add_link_options(-fsanitize=thread)
  add_compile_definitions(__SANITIZE_THREAD__)
  set(OV_TEST_OPTIONS -O0)
  link_libraries(atomic)
else()
  message(FATAL_ERROR "OV_KIND is release, debug, asan or tsan, not '${OV_KIND}'")
endif()

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
  if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    add_compile_options(-fpch-preprocess)
  else()
    add_compile_options("SHELL:-Xclang -fno-pch-timestamp")
  endif()
endif()

if(NOT OV_TESTS)
  list(PREPEND CMAKE_CXX_COMPILER_LAUNCHER ${PROJECT_SOURCE_DIR}/cmake/compile.sh)
endif()

find_program(LLD ld.lld)
if(LLD)
  add_link_options(-fuse-ld=lld)
endif()
