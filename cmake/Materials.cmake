# Built-in materials, data/materials/Name.txt, as C++ arrays for the targets given: their sources include
# "Materials/Name.inc". Tests have some of their own.
function(ky_materials)
    set(out ${CMAKE_BINARY_DIR}/generated/Materials)
    file(MAKE_DIRECTORY ${out})
    file(GLOB materials CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/data/materials/*.txt ${CMAKE_SOURCE_DIR}/tests/Device/*.txt)
    set(made "")
    foreach(material IN LISTS materials)
        get_filename_component(name ${material} NAME_WE)
        add_custom_command(OUTPUT ${out}/${name}.inc COMMAND materials ${material} ${out}/${name}.inc
                           DEPENDS materials ${material} VERBATIM)
        list(APPEND made ${out}/${name}.inc)
    endforeach()
    add_custom_target(built-in-materials DEPENDS ${made})
    foreach(target IN LISTS ARGN)
        add_dependencies(${target} built-in-materials)
        target_include_directories(${target} PRIVATE ${CMAKE_BINARY_DIR}/generated)
        if(TARGET ${target}Plain)
            add_dependencies(${target}Plain built-in-materials)
        endif()
    endforeach()
endfunction()

# The tool behind it is built before the modules that use it, so it links no more than it needs.
if(NOT WIN32)
    add_executable(materials ${CMAKE_SOURCE_DIR}/tools/materials/materials.cpp
                             ${CMAKE_SOURCE_DIR}/src/Graphics/Device/Dx9/Dx9Chunk.cpp)
    ky_link(materials Base)
endif()
