# The system classes, declared in the text files of this folder.
#   systemtypes/       headers with their numbers by name, one for each text file
#   gridlet.def        the functions of Gridlets, for the runtime and the Gridlet engine
#   system_library     the compiled library of the classes, as an object to link
#   controls_page      writes the attributes, events and functions in docs/controls.md
#   slot_list          writes slots.list, by which the build refuses slots that have moved
set(folder ${CMAKE_CURRENT_LIST_DIR})
set(generated ${CMAKE_CURRENT_BINARY_DIR}/generated)
set(shared ${PROJECT_BINARY_DIR}/include)
file(GLOB declarations CONFIGURE_DEPENDS ${folder}/*.txt)

add_executable(make_type_header ${folder}/header.cpp ${folder}/members.cpp ${folder}/numbers.cpp
                                ${folder}/operations.cpp ${folder}/reader.cpp ${folder}/slots.cpp
                                ${folder}/tables.cpp)
target_include_directories(make_type_header PRIVATE h $<TARGET_PROPERTY:win,INTERFACE_INCLUDE_DIRECTORIES>)
ov_precompile(make_type_header)
set(headers ${declarations})
list(TRANSFORM headers REPLACE ".*/(.*)\\.txt" "${generated}/systemtypes/\\1.h")
list(APPEND headers ${generated}/systemtypes.h ${generated}/systemevents.inc ${generated}/objectitems.inc
                    ${generated}/classattributes.h ${generated}/classtables.inc ${generated}/subsystems.inc)
add_custom_command(OUTPUT ${headers} ${shared}/gridlet.def
  COMMAND make_type_header ${folder} ${generated} ${shared}
  DEPENDS make_type_header ${declarations} ${folder}/slots.list)
add_custom_target(gridlet_list DEPENDS ${shared}/gridlet.def)
target_sources(runtime PRIVATE ${headers})
target_include_directories(runtime PUBLIC ${generated} ${shared})

# Writes the attributes, events and functions in docs/controls.md. A test checks that they are up to date.
add_executable(make_controls_page ${folder}/page.cpp ${folder}/pagecalls.cpp ${folder}/members.cpp
                                  ${folder}/numbers.cpp ${folder}/reader.cpp)
target_include_directories(make_controls_page PRIVATE h $<TARGET_PROPERTY:win,INTERFACE_INCLUDE_DIRECTORIES>)
ov_precompile(make_controls_page)
add_custom_target(controls_page COMMAND make_controls_page ${folder} ${PROJECT_SOURCE_DIR}/docs/controls.md)
add_test(NAME controls_page COMMAND make_controls_page ${folder} ${PROJECT_SOURCE_DIR}/docs/controls.md check)

add_executable(make_slot_list ${folder}/slotlist.cpp ${folder}/slots.cpp ${folder}/members.cpp ${folder}/numbers.cpp
                              ${folder}/reader.cpp)
target_include_directories(make_slot_list PRIVATE h $<TARGET_PROPERTY:win,INTERFACE_INCLUDE_DIRECTORIES>)
ov_precompile(make_slot_list)
add_custom_target(slot_list COMMAND make_slot_list ${folder} ${folder}/slots.list)
add_test(NAME slot_list COMMAND make_slot_list ${folder} ${folder}/slots.list check)

add_library(classes OBJECT EXCLUDE_FROM_ALL ${folder}/declare.cpp ${folder}/members.cpp ${folder}/numbers.cpp
                                            ${folder}/reader.cpp ${folder}/slots.cpp)
set_target_properties(classes PROPERTIES OV_LAYER runtime)
ov_precompile(classes)
ov_link(classes PUBLIC runtime ${OV_PLATFORM})

add_executable(make_system_library EXCLUDE_FROM_ALL ${folder}/builder.cpp)
set_target_properties(make_system_library PROPERTIES OV_LAYER runtime ENABLE_EXPORTS ON)
ov_precompile(make_system_library)
ov_link(make_system_library PRIVATE classes runtime ${OV_PLATFORM})
set(library ${generated}/system.ovl ${generated}/system.types)
add_custom_command(OUTPUT ${library}
  COMMAND make_system_library ${folder} ${library}
  DEPENDS ${declarations} ${folder}/declare.cpp)

add_library(system_library OBJECT EXCLUDE_FROM_ALL ${folder}/library.cpp ${library})
set_target_properties(system_library PROPERTIES OV_LAYER runtime)
set_source_files_properties(${folder}/library.cpp PROPERTIES
  COMPILE_DEFINITIONS "SYSTEM_LIBRARY=\"${generated}/system.ovl\";SYSTEM_TYPES=\"${generated}/system.types\""
  OBJECT_DEPENDS "${library}")
ov_link(system_library PRIVATE shr)
