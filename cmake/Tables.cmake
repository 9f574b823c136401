find_package(Python3 REQUIRED COMPONENTS Interpreter)

# The game's constant data, data/tables/Name.txt, as C++ arrays for the modules given: their sources include
# "Tables/Name.inc".
function(ky_tables)
    set(out ${CMAKE_BINARY_DIR}/generated/Tables)
    set(tool ${CMAKE_SOURCE_DIR}/tools/tables/tables.py)
    file(GLOB tables CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/data/tables/*.txt)
    set(made "")
    foreach(table IN LISTS tables)
        get_filename_component(name ${table} NAME_WE)
        list(APPEND made ${out}/${name}.inc)
    endforeach()
    set(names ${CMAKE_BINARY_DIR}/generated/Text/TextNames.h)
    # What skills look like is put together from these.
    set(looks ${CMAKE_SOURCE_DIR}/tools/tables/looks.py ${CMAKE_SOURCE_DIR}/data/skill-looks.txt
              ${CMAKE_SOURCE_DIR}/data/models/Spells.txt ${CMAKE_SOURCE_DIR}/data/texts/en.txt)
    add_custom_command(OUTPUT ${made} COMMAND ${Python3_EXECUTABLE} ${tool} ${CMAKE_SOURCE_DIR}/data/tables ${out} ${names}
                       DEPENDS ${tool} ${tables} ${names} ${looks} COMMENT "Checking and generating the constant tables" VERBATIM)
    add_custom_target(constant-tables DEPENDS ${made})
    foreach(module IN LISTS ARGN)
        add_dependencies(${module} constant-tables)
        target_include_directories(${module} PRIVATE ${CMAKE_BINARY_DIR}/generated)
    endforeach()
endfunction()

# The header NAME, made from FILES by a Python script that takes them and the header's path. Every source may include it.
include_directories(${CMAKE_BINARY_DIR}/generated)
function(ky_header name script)
    set(out ${CMAKE_BINARY_DIR}/generated/${name})
    list(TRANSFORM ARGN PREPEND ${CMAKE_SOURCE_DIR}/)
    add_custom_command(OUTPUT ${out} COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/${script} ${ARGN} ${out}
                       DEPENDS ${CMAKE_SOURCE_DIR}/${script} ${ARGN} COMMENT "Making ${name}" VERBATIM)
    set_property(GLOBAL APPEND PROPERTY KY_HEADERS ${out})
endfunction()

# The same for headers that many include, with names of texts or pictures. The sources of each folder that includes such a
# header find one of their own before it, with only those names that the folder says: a new one compiles no others.
function(ky_names name script)
    set(command ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/${script})
    list(TRANSFORM ARGN PREPEND ${CMAKE_SOURCE_DIR}/)
    execute_process(COMMAND ${command} ${CMAKE_SOURCE_DIR} OUTPUT_VARIABLE folders COMMAND_ERROR_IS_FATAL ANY)
    set(all ${CMAKE_BINARY_DIR}/generated/${name})
    set(own ${CMAKE_BINARY_DIR}/generated/Text)
    set(headers ${all})
    foreach(folder IN LISTS folders)
        file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
        file(GLOB folder_headers CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.h)
        set_source_files_properties(${sources} PROPERTIES INCLUDE_DIRECTORIES ${own}/${folder})
        list(APPEND headers ${own}/${folder}/${name})
        list(APPEND read ${sources} ${folder_headers})
    endforeach()
    file(GLOB_RECURSE rows CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/*.inc)
    add_custom_command(OUTPUT ${headers} COMMAND ${command} ${ARGN} ${all} ${own} ${CMAKE_SOURCE_DIR} ${folders}
                       DEPENDS ${CMAKE_SOURCE_DIR}/${script} ${CMAKE_SOURCE_DIR}/tools/Support/name_headers.py ${ARGN} ${read} ${rows}
                       COMMENT "Making ${name}" VERBATIM)
    set_property(GLOBAL APPEND PROPERTY KY_HEADERS ${headers})
endfunction()

# Makes all programs and modules wait for these headers. Comes last.
function(ky_headers_first)
    get_property(headers GLOBAL PROPERTY KY_HEADERS)
    add_custom_target(headers DEPENDS ${headers})
    get_property(targets DIRECTORY PROPERTY BUILDSYSTEM_TARGETS)
    foreach(target IN LISTS targets)
        get_target_property(type ${target} TYPE)
        if(type MATCHES "EXECUTABLE|LIBRARY")
            add_dependencies(${target} headers)
        endif()
    endforeach()
endfunction()
