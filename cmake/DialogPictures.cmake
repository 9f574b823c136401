# Pictures of plain dialogs as C++ constants for the target given: its sources include "Download/DialogPictures.inc". They
# are drawn by the tool pictures, which links nothing that includes them.
function(ky_dialog_pictures target)
    set(out ${CMAKE_BINARY_DIR}/generated/Download/DialogPictures.inc)
    set(pictures ${CMAKE_SOURCE_DIR}/data/pictures/dialogs/dialogs.txt)
    file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/generated/Download)
    add_custom_command(OUTPUT ${out}
                       COMMAND pictures -source ${CMAKE_SOURCE_DIR}/data
                               /usr/share/fonts/truetype/dejavu/DejaVuSerif-Bold.ttf ${out} ${pictures}
                       DEPENDS pictures ${pictures} data/palette.txt data/pictures/signs.txt VERBATIM)
    add_custom_target(dialog-pictures DEPENDS ${out})
    add_dependencies(${target} dialog-pictures)
    target_include_directories(${target} PRIVATE ${CMAKE_BINARY_DIR}/generated)
    if(TARGET ${target}Plain)
        add_dependencies(${target}Plain dialog-pictures)
    endif()
endfunction()
