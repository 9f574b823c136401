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
    add_custom_command(OUTPUT ${made} COMMAND ${Python3_EXECUTABLE} ${tool} ${CMAKE_SOURCE_DIR}/data/tables ${out}
                       DEPENDS ${tool} ${tables} COMMENT "Checking and generating the constant tables" VERBATIM)
    add_custom_target(constant-tables DEPENDS ${made})
    foreach(module IN LISTS ARGN)
        add_dependencies(${module} constant-tables)
        target_include_directories(${module} PRIVATE ${CMAKE_BINARY_DIR}/generated)
    endforeach()
endfunction()
