# What the preset windows builds: the client and the tests that don't depend on this system. Tools run here, so they and
# all content come from a build for it, the release one unless KY_HOST names another preset.
set(KY_HOST release CACHE STRING "Preset that has the tools and the tests' other half")
set(host ${CMAKE_SOURCE_DIR}/build/${KY_HOST})
set(tools materials pictures)
list(TRANSFORM tools PREPEND ${host}/bin/ OUTPUT_VARIABLE programs)
add_custom_target(host-tools
                  COMMAND ${CMAKE_COMMAND} -S ${CMAKE_SOURCE_DIR} --preset ${KY_HOST} >${CMAKE_BINARY_DIR}/host.log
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
ky_icon(Ky.ico -define icon:auto-resize=256,64,48,32,24,16)
file(STRINGS ${CMAKE_SOURCE_DIR}/src/Base/rtl/Path.cpp build REGEX "return [0-9]+;")
string(REGEX MATCH "[0-9]+" build "${build}")
set_source_files_properties(src/Windows/Ky.rc PROPERTIES
    COMPILE_DEFINITIONS KY_BUILD=${build} INCLUDE_DIRECTORIES ${CMAKE_BINARY_DIR}/generated
    OBJECT_DEPENDS "${CMAKE_BINARY_DIR}/generated/Ky.ico;${CMAKE_SOURCE_DIR}/src/Windows/Ky.manifest")
target_sources(Ky PRIVATE src/Windows/Ky.rc ${CMAKE_BINARY_DIR}/generated/Ky.ico)
# Parts that begin with a page of the file are mapped as they are; Wine reads all others into memory at each start.
target_link_options(Ky PRIVATE -mwindows -Wl,--file-alignment=4096)

# The mixing kit isn't there: who asks for it gets the device of the system.
get_target_property(sources Sound SOURCES)
list(FILTER sources EXCLUDE REGEX FModDev)
set_target_properties(Sound PROPERTIES SOURCES "${sources}")
target_link_options(Ky PRIVATE -Wl,--defsym=g_sndFModDevice=g_sndDsDevice)
set_property(GLOBAL PROPERTY KY_LIBS_Sound -Wl,--defsym=g_sndFModDevice=g_sndDsDevice)

# The tests that don't depend on this system: their headers are all there, they run no programs of it, and set neither its
# time zone nor its language. Of src/Win, Windows lacks what reaches into the system that is made up there.
enable_testing()
add_custom_target(tests)
set(gtest /usr/src/googletest/googletest)
add_library(gtest STATIC EXCLUDE_FROM_ALL ${gtest}/src/gtest-all.cc)
target_include_directories(gtest SYSTEM PUBLIC ${gtest}/include PRIVATE ${gtest})
target_compile_options(gtest PRIVATE -w)
add_library(GTest::gtest ALIAS gtest)

# A header and the source beside it are one thing.
function(ky_is_portable answer file)
    string(REGEX REPLACE "\\.(h|cpp)$" "" stem ${file})
    get_property(known GLOBAL PROPERTY KY_IS_PORTABLE_${stem})
    if(DEFINED known)
        set(${answer} ${known} PARENT_SCOPE)
        return()
    endif()
    set_property(GLOBAL PROPERTY KY_IS_PORTABLE_${stem} TRUE)     # until it is known: some include one another
    set(is TRUE)
    get_filename_component(folder ${stem} DIRECTORY)
    set(lines "")
    foreach(file IN ITEMS ${stem}.h ${stem}.cpp)
        if(EXISTS ${file})
            file(STRINGS ${file} found REGEX "^#include|\"(TZ|LC_ALL)\"|std::system")
            list(APPEND lines ${found})
        endif()
    endforeach()
    foreach(line IN LISTS lines)
        string(REGEX REPLACE "^[^<\"]*[<\"]([^>\"]+).*" "\\1" name "${line}")
        if(NOT line MATCHES "^#include" OR
           name MATCHES "^Win/(.*Int|Direct3D/.*|Direct3DFaults|InputMethod|SoundCapture|Fmod)\\.h$")
            set(is FALSE)
        elseif(line MATCHES "<")
            set(is FALSE)
            foreach(place IN LISTS CMAKE_CXX_IMPLICIT_INCLUDE_DIRECTORIES ITEMS ${gtest}/include)
                if(EXISTS ${place}/${name})
                    set(is TRUE)
                endif()
            endforeach()
        else()
            foreach(place IN ITEMS ${folder} ${CMAKE_SOURCE_DIR}/tests/Windows ${CMAKE_SOURCE_DIR}/tests)
                if(EXISTS ${place}/${name})
                    ky_is_portable(is ${place}/${name})
                    break()
                endif()
            endforeach()
        endif()
        if(NOT is)
            break()
        endif()
    endforeach()
    set_property(GLOBAL PROPERTY KY_IS_PORTABLE_${stem} ${is})
    set(${answer} ${is} PARENT_SCOPE)
endfunction()

function(ky_keep_portable list)
    set(kept "")
    foreach(source IN LISTS ${list})
        ky_is_portable(is ${source})
        if(is)
            list(APPEND kept ${source})
        endif()
    endforeach()
    set(${list} "${kept}" PARENT_SCOPE)
endfunction()

# Programs of the lower modules, where numbers, texts and files are read, written and reckoned with, and of what is only there.
foreach(module IN ITEMS Base Text Net Image Path Agent Windows)
    ky_test(${module} ${module} Base)
endforeach()

# The client, as the tests of the one here play it: into the valley, and recordings of each system on the other.
add_custom_target(host-tests COMMAND ${CMAKE_COMMAND} --build ${host} --target ProgramTest)
add_dependencies(host-tests host-tools)
add_dependencies(tests Ky host-tests)
function(ky_client_test name test)
    add_test(NAME ${name} COMMAND ${host}/bin/ProgramTest --gtest_filter=${test})
    set_tests_properties(${name} PROPERTIES ENVIRONMENT "${ARGN}" TIMEOUT 900 LABELS Program COST 500 PROCESSORS 2)
endfunction()
ky_client_test(Valley.IsWalkedOnWindows ValleyOnDisplay.IsWalked KY_PLAYS=windows)
ky_client_test(Tour.OnWindowsPlaysBackHere TourOnDisplay.LogsInPlaysQuitsAndPlaysBack KY_PLAYS=windows)
ky_client_test(Tour.PlaysBackOnWindows TourOnDisplay.LogsInPlaysQuitsAndPlaysBack KY_PLAYS_BACK=windows)
