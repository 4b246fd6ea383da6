# The layers of the house, lowest first. A target links only to its own layer or to lower ones.
set(OV_LAYERS win shr draw gui runtime compiler launcher tests)

# ov_library(NAME LAYER [FOLDER ...]): an object library of all sources below this folder, except for those in
# the folders named.
function(ov_library name layer)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  foreach(folder ${ARGN})
    list(FILTER sources EXCLUDE REGEX "^${CMAKE_CURRENT_SOURCE_DIR}/${folder}/")
  endforeach()
  add_library(${name} OBJECT ${sources})
  set_target_properties(${name} PROPERTIES OV_LAYER ${layer})
  ov_precompile(${name})
endfunction()

# One precompiled header of the standard library for all targets.
function(ov_precompile name)
  target_precompile_headers(${name} PRIVATE ${PROJECT_SOURCE_DIR}/cmake/standard.h)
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
