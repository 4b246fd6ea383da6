# The layers of the sources, lowest first. A target links only to its own layer or to lower ones, and the test
# calls_upwards checks the calls between the folders of platform/.
set(OV_LAYERS win shr com combus orb dotnet draw ink gui access screenx11 browser embed richtext syntax gridlet runtime
              compiler launcher tests)

# Object libraries don't bring along the objects that they use. So a target that links windows names all of OV_WINDOWS,
# and one that links the runtime all of OV_PLATFORM.
set(OV_WINDOWS gui ink draw shr win)
set(OV_PLATFORM embed com orb_opening dotnet ${OV_WINDOWS})

# ov_library(NAME LAYER [NAME ...]): an object library of all sources below this folder, except for the files and
# folders named. Layers with state, such as windows, export their symbols: shared objects use the program's copy.
function(ov_library name layer)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  foreach(other ${ARGN})
    list(FILTER sources EXCLUDE REGEX "^${CMAKE_CURRENT_SOURCE_DIR}/${other}(/|$)")
  endforeach()
  add_library(${name} OBJECT ${sources})
  set_target_properties(${name} PROPERTIES OV_LAYER ${layer})
  if(layer MATCHES "^(win|com|draw|ink|gui|embed)$")
    set_target_properties(${name} PROPERTIES CXX_VISIBILITY_PRESET default)
    ov_precompile(${name} visible)
  else()
    ov_precompile(${name})
  endif()
  ov_check_headers(${name} ${CMAKE_CURRENT_SOURCE_DIR})
endfunction()

# ov_check_headers(TARGET FOLDER): the asan kind compiles every header below the folder by itself, without a
# precompiled one, with the include folders of the target.
function(ov_check_headers name folder)
  if(NOT OV_KIND STREQUAL asan)
    return()
  endif()
  file(GLOB_RECURSE headers CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR} ${folder}/*.h)
  set(sources)
  foreach(header ${headers})
    set(source ${PROJECT_BINARY_DIR}/headers/${header}.cpp)
    file(CONFIGURE OUTPUT ${source} CONTENT "#include \"${header}\"\n")
    list(APPEND sources ${source})
  endforeach()
  string(REPLACE "${CMAKE_SOURCE_DIR}" "" checked "headers${folder}")
  string(MAKE_C_IDENTIFIER "${checked}" checked)
  add_library(${checked} OBJECT ${sources})
  set_target_properties(${checked} PROPERTIES COMPILE_OPTIONS "-w")
  target_include_directories(${checked} PRIVATE ${PROJECT_SOURCE_DIR} $<TARGET_PROPERTY:${name},INCLUDE_DIRECTORIES>)
  target_link_libraries(${checked} PRIVATE ${name})
endfunction()

# All targets share these precompiled headers, since making one takes as long as compiling four sources. `visible` is
# `standard` for layers that export their symbols.
foreach(header standard visible tests)
  add_library(${header}_header OBJECT EXCLUDE_FROM_ALL ${CMAKE_CURRENT_LIST_DIR}/precompiled.cpp)
  string(REPLACE visible standard file ${header})
  target_precompile_headers(${header}_header PRIVATE ${CMAKE_CURRENT_LIST_DIR}/${file}.h)
endforeach()
set_target_properties(visible_header PROPERTIES CXX_VISIBILITY_PRESET default)

# ov_precompile(NAME [visible|tests]): the target uses this precompiled header, or `standard`.
function(ov_precompile name)
  set(header standard)
  if(ARGN)
    set(header ${ARGN})
  endif()
  if(header STREQUAL "tests")
    target_compile_options(${name} PRIVATE ${OV_TEST_OPTIONS})
  endif()
  target_precompile_headers(${name} REUSE_FROM ${header}_header)
endfunction()

# ov_link(NAME [PUBLIC|PRIVATE] TARGET ...): target_link_libraries that refuses a link upwards.
function(ov_link name)
  get_target_property(own ${name} OV_LAYER)
  list(FIND OV_LAYERS "${own}" own_place)
  foreach(other ${ARGN})
    if(TARGET ${other})
      get_target_property(layer ${other} OV_LAYER)
      if(layer)
        list(FIND OV_LAYERS "${layer}" place)
        if(place GREATER own_place)
          message(FATAL_ERROR "${name} (layer ${own}) may not link to ${other} (layer ${layer})")
        endif()
      endif()
    endif()
  endforeach()
  target_link_libraries(${name} ${ARGN})
endfunction()
