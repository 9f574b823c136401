# Draws the client's icon, and has it converted into that file of the folder "generated".
function(ky_icon file)
    set(icon ${CMAKE_SOURCE_DIR}/data/pictures/programs/icon.txt)
    set(drawn ${CMAKE_BINARY_DIR}/generated/icon)
    file(MAKE_DIRECTORY ${drawn})
    add_custom_command(OUTPUT ${CMAKE_BINARY_DIR}/generated/${file}
                       COMMAND pictures ${CMAKE_SOURCE_DIR}/data /usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf ${drawn} ${icon}
                       COMMAND convert tga:${drawn}/1 ${ARGN} ${CMAKE_BINARY_DIR}/generated/${file}
                       DEPENDS pictures ${icon} data/palette.txt VERBATIM)
endfunction()
