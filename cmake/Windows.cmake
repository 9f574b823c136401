# What the preset windows builds: the client and the tests that don't depend on this system. Tools run here, so they and
# all content come from the release build.
set(host ${CMAKE_SOURCE_DIR}/build/release)
set(tools materials pictures)
list(TRANSFORM tools PREPEND ${host}/bin/ OUTPUT_VARIABLE programs)
add_custom_target(host-tools
                  COMMAND ${CMAKE_COMMAND} -S ${CMAKE_SOURCE_DIR} --preset release >${CMAKE_BINARY_DIR}/host.log
                  COMMAND ${CMAKE_COMMAND} --build ${host} --target ${tools}
                  BYPRODUCTS ${programs} COMMENT "Building the tools that the client is made with")
foreach(tool IN LISTS tools)
    add_executable(${tool} IMPORTED GLOBAL)
    set_target_properties(${tool} PROPERTIES IMPORTED_LOCATION ${host}/bin/${tool})
    add_dependencies(${tool} host-tools)
endforeach()

ky_materials(Core Map AgentView Game)
ky_dialog_pictures(Download)
ky_headers_first()

# Ky.exe with its icon, version and manifest, and without a console.
enable_language(RC)
set(icon ${CMAKE_SOURCE_DIR}/data/pictures/programs/icon.txt)
set(drawn ${CMAKE_BINARY_DIR}/generated/icon)
file(MAKE_DIRECTORY ${drawn})
add_custom_command(OUTPUT ${CMAKE_BINARY_DIR}/generated/Ky.ico
                   COMMAND pictures ${CMAKE_SOURCE_DIR}/data /usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf ${drawn} ${icon}
                   COMMAND convert tga:${drawn}/1 -define icon:auto-resize=256,64,48,32,24,16 ${CMAKE_BINARY_DIR}/generated/Ky.ico
                   DEPENDS pictures ${icon} data/palette.txt VERBATIM)
file(STRINGS ${CMAKE_SOURCE_DIR}/src/Base/rtl/Path.cpp build REGEX "return [0-9]+;")
string(REGEX MATCH "[0-9]+" build "${build}")
set_source_files_properties(src/Windows/Ky.rc PROPERTIES
    COMPILE_DEFINITIONS KY_BUILD=${build} INCLUDE_DIRECTORIES ${CMAKE_BINARY_DIR}/generated
    OBJECT_DEPENDS "${CMAKE_BINARY_DIR}/generated/Ky.ico;${CMAKE_SOURCE_DIR}/src/Windows/Ky.manifest")
target_sources(Ky PRIVATE src/Windows/Ky.rc ${CMAKE_BINARY_DIR}/generated/Ky.ico)
target_link_options(Ky PRIVATE -mwindows)

# The mixing kit isn't there: who asks for it gets the device of the system.
get_target_property(sources Sound SOURCES)
list(FILTER sources EXCLUDE REGEX FModDev)
set_target_properties(Sound PROPERTIES SOURCES "${sources}")
target_link_options(Ky PRIVATE -Wl,--defsym=g_sndFModDevice=g_sndDsDevice)
