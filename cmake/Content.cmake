# The target content puts what the project makes itself into the archive beside the client.
set(content ${CMAKE_BINARY_DIR}/content)

# Adds the step NAME: its COMMANDs write files, named by their ids, into ${content}/NAME. They do it anew when one of the
# tools that they call has changed.
function(ky_content name)
    cmake_parse_arguments(arg "" "" "DEPENDS" ${ARGN})
    set(before "")
    foreach(word IN LISTS arg_UNPARSED_ARGUMENTS)
        if(before STREQUAL "COMMAND")
            file(GLOB sources CONFIGURE_DEPENDS tools/${word}/*.cpp tools/${word}/*.h)
            list(APPEND arg_DEPENDS ${sources})
        endif()
        set(before "${word}")
    endforeach()
    add_custom_command(
        OUTPUT ${content}/${name}.done
        COMMAND ${CMAKE_COMMAND} -E make_directory ${content}/${name}
        ${arg_UNPARSED_ARGUMENTS}
        COMMAND ${CMAKE_SOURCE_DIR}/cmake/end-content ${content}/${name}
        DEPENDS ${arg_DEPENDS}
        VERBATIM)
    set_property(GLOBAL APPEND PROPERTY KY_CONTENT ${content}/${name})
endfunction()

file(GLOB texts CONFIGURE_DEPENDS data/texts/*.txt)
ky_content(texts COMMAND texts ${CMAKE_SOURCE_DIR}/data/texts ${content}/texts DEPENDS ${texts})

# Documents that windows show as a whole, in UTF-16.
file(GLOB documents CONFIGURE_DEPENDS data/documents/*.txt)
foreach(document IN LISTS documents)
    get_filename_component(id ${document} NAME_WE)
    list(APPEND convert COMMAND iconv -f UTF-8 -t UTF-16 -o ${content}/documents/${id} ${document})
endforeach()
ky_content(documents ${convert} DEPENDS ${documents})

# The glyphs of each height in data/tables/Font.txt, with the ids that it gives them. Below 20 pixels, letters without
# serifs are easier to read, and so are ideographs that were drawn pixel by pixel. From 40 pixels on they are for headlines,
# which have no rare ideographs: one file with all of them would be too long for lines that break often.
set(ideographs ${CMAKE_BINARY_DIR}/generated/ideographs.txt)
set(script ${CMAKE_SOURCE_DIR}/tools/font/ideographs.py)
add_custom_command(OUTPUT ${ideographs}
                   COMMAND ${Python3_EXECUTABLE} ${script} ${CMAKE_SOURCE_DIR}/data/texts ${ideographs}
                   DEPENDS ${script} ${texts} VERBATIM)
set(dejavu /usr/share/fonts/truetype/dejavu)
set(wqy /usr/share/fonts/truetype/wqy)
foreach(height 12 14 16 18 20 22 40 70)
    set(faces ${dejavu}/DejaVuSans.ttf)
    if(height GREATER_EQUAL 20)
        string(PREPEND faces ${dejavu}/DejaVuSerif.ttf,)     # it lacks some signs
    else()
        string(APPEND faces ,${wqy}/wqy-zenhei.ttc:2)     # bitmaps
    endif()
    string(APPEND faces ,${wqy}/wqy-microhei.ttc)     # the scripts of East Asia
    math(EXPR first "402000 + 16 * ${height}")
    list(APPEND draw COMMAND font archive ${faces} ${height} ${content}/fonts ${first})
    if(height GREATER_EQUAL 40)
        list(APPEND draw ${ideographs})
    endif()
endforeach()
ky_content(fonts ${draw} DEPENDS ${ideographs})

set(signs ${dejavu}/DejaVuSans-Bold.ttf,${wqy}/wqy-microhei.ttc)
file(GLOB pictures CONFIGURE_DEPENDS data/pictures/*.txt)
ky_content(pictures COMMAND pictures ${CMAKE_SOURCE_DIR}/data ${signs} ${content}/pictures DEPENDS data/palette.txt ${pictures})

# These are large, and change seldom.
set(lands data/pictures/places/lands.txt)
set(worlds data/pictures/places/worlds.txt)
ky_content(places COMMAND pictures ${CMAKE_SOURCE_DIR}/data ${signs} ${content}/places ${CMAKE_SOURCE_DIR}/${lands}
           COMMAND pictures ${CMAKE_SOURCE_DIR}/data ${signs} ${content}/places ${CMAKE_SOURCE_DIR}/${worlds}
           DEPENDS data/palette.txt data/pictures/signs.txt ${lands} ${worlds})

# What effects are made of. Models name these; windows don't.
set(effects data/pictures/effects/effects.txt)
ky_content(effects COMMAND pictures ${CMAKE_SOURCE_DIR}/data ${signs} ${content}/effects ${CMAKE_SOURCE_DIR}/${effects}
           DEPENDS data/palette.txt data/pictures/signs.txt ${effects})

# The people on cards stand there as models do.
set(figures ${content}/figures)
add_custom_command(OUTPUT ${figures}.done
                   COMMAND ${CMAKE_COMMAND} -E make_directory ${figures}
                   COMMAND models -figures ${CMAKE_SOURCE_DIR}/data ${figures}
                   COMMAND ${CMAKE_COMMAND} -E touch ${figures}.done
                   DEPENDS data/palette.txt data/figures.txt ${models} VERBATIM)
set(cards data/pictures/cards/cards.txt)
ky_content(cards COMMAND pictures ${CMAKE_SOURCE_DIR}/data ${signs} ${content}/cards ${CMAKE_SOURCE_DIR}/${cards} ${figures}
           DEPENDS data/palette.txt data/pictures/signs.txt ${cards} ${figures}.done)

# Icons are described from the table of skills.
set(script ${CMAKE_SOURCE_DIR}/tools/pictures/skills.py)
add_custom_command(OUTPUT ${content}/skills.txt
                   COMMAND ${Python3_EXECUTABLE} ${script} ${CMAKE_SOURCE_DIR}/data ${content}/skills.txt
                   DEPENDS ${script} data/skill-signs.txt data/tables/Skill.txt data/texts/en.txt VERBATIM)
ky_content(skills COMMAND pictures ${CMAKE_SOURCE_DIR}/data ${signs} ${content}/skills ${content}/skills.txt
           DEPENDS data/palette.txt data/pictures/signs.txt ${content}/skills.txt)

ky_content(textures COMMAND textures ${CMAKE_SOURCE_DIR}/data ${content}/textures
           DEPENDS data/palette.txt $<TARGET_FILE:textures>)

file(GLOB models CONFIGURE_DEPENDS data/models/*.txt)
ky_content(models COMMAND models ${CMAKE_SOURCE_DIR}/data ${content}/models
           DEPENDS data/palette.txt ${effects} ${models} $<TARGET_FILE:models>)

# The surface of water, which models share.
set(surface data/materials/files/Surface.txt)
ky_content(materials COMMAND materials -files ${CMAKE_SOURCE_DIR}/${surface} ${content}/materials
           DEPENDS ${surface} $<TARGET_FILE:materials>)

# Sounds and music, and the two files that tell how they are mixed.
file(GLOB sounds CONFIGURE_DEPENDS data/sounds/*)
ky_content(sounds COMMAND sounds ${CMAKE_SOURCE_DIR}/data/sounds ${content}/sounds
           COMMAND iconv -f UTF-8 -t UTF-16 -o ${content}/sounds/175192 ${CMAKE_SOURCE_DIR}/data/sounds/categories.ini
           COMMAND iconv -f UTF-8 -t UTF-16 -o ${content}/sounds/175191 ${CMAKE_SOURCE_DIR}/data/sounds/reverbs.ini
           DEPENDS ${sounds})

# Expanded by the client's own code, so it is made anew when that has changed.
file(GLOB worlds CONFIGURE_DEPENDS data/world/*.txt)
ky_content(world COMMAND world ${CMAKE_SOURCE_DIR}/data ${content}/models ${content}/world
           DEPENDS data/palette.txt ${worlds} $<TARGET_FILE:world> ${content}/models.done)

# The forms of all windows, in one profile.
file(GLOB forms CONFIGURE_DEPENDS data/forms/*.txt)
ky_content(forms COMMAND sh -c "cat \"$@\" | iconv -f UTF-8 -t UTF-16 >\"$0\"" ${content}/forms/96337 ${forms}
           DEPENDS ${forms})

get_property(steps GLOBAL PROPERTY KY_CONTENT)
set(stamps ${steps})
list(TRANSFORM stamps APPEND .done)
# The archive is no output of the build, which would delete it when it cleans up: the player's preferences are in it.
add_custom_target(
    content
    COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/tools/check-content ${content}
    COMMAND blocks -folder ${content} ${content}/packed
    COMMAND ${CMAKE_SOURCE_DIR}/cmake/add-content $<TARGET_FILE:archive> ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Ky.dat ${steps}
    DEPENDS ${stamps}
    COMMENT "Bringing Ky.dat up to date"
    VERBATIM)
