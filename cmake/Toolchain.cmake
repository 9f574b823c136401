# Flags that hold for every source of the project, and what the host system provides.

if(NOT WIN32)
    find_package(PkgConfig REQUIRED)
    pkg_check_modules(HOST REQUIRED IMPORTED_TARGET sdl2 epoxy egl libjpeg freetype2 fontconfig x11 xrandr xcb openal)
    pkg_check_modules(BUS REQUIRED dbus-1)     # for the two sources that speak to input methods
    find_package(GTest REQUIRED)
endif()
find_package(Threads REQUIRED)

# Several file formats depend on exact floating-point results, so no contraction and no fast-math.
# Frame pointers serve the call traces of crash reports.
# gcc 12 warns of overlaps in std::string that can't happen, so -Wrestrict is off.
add_compile_options(-ffp-contract=off -fno-omit-frame-pointer -Wall -Wextra -Werror -Wno-restrict
                    $<$<COMPILE_LANGUAGE:CXX>:-Wno-missing-field-initializers>)
if(WIN32)
    # Its headers stand before those of src/Win. A program there needs no other files.
    include_directories(${CMAKE_SOURCE_DIR}/src/Windows)
    add_compile_options(-Wno-cast-function-type)     # functions of libraries have one type until they are cast
    add_link_options(-static)
    # It is given away, and nobody needs to know the folder, and so the user, that it was built by.
    add_compile_options(-fmacro-prefix-map=${CMAKE_SOURCE_DIR}/=)
    # Windows looks for libraries beside the program first, where others may have put theirs, but for those of its own that it always
    # has open. The rest is loaded when it is first called: by then, src/Windows/Library.cpp has told where to look.
    set(late ${CMAKE_BINARY_DIR}/late)
    file(MAKE_DIRECTORY ${late})
    foreach(library IN ITEMS dbghelp iphlpapi version wininet winmm)
        if(NOT EXISTS ${late}/lib${library}.a)
            execute_process(
                COMMAND sh -ec "$0 $($1 -print-file-name=lib$3.a) >$3.txt
                                { echo EXPORTS; sed -n 's/.* T //p' $3.txt; } >$3.def
                                $2 -D $3.dll -d $3.def -y $3.a
                                mv $3.a lib$3.a"
                        ${CMAKE_NM} ${CMAKE_CXX_COMPILER} ${CMAKE_DLLTOOL} ${library}
                WORKING_DIRECTORY ${late} COMMAND_ERROR_IS_FATAL ANY)
        endif()
    endforeach()
    add_link_options(-L${late})
endif()
include_directories(${CMAKE_SOURCE_DIR}/src)

set(KY_SANITIZE "" CACHE STRING "Sanitizers to build with, as -fsanitize takes them")
if(KY_SANITIZE)
    # What the sanitizers add to the code makes the compiler see values that are never set.
    # Programs that open a window are run with ASAN_OPTIONS=detect_leaks=0: libraries of the host keep memory to their end.
    add_compile_options(-fsanitize=${KY_SANITIZE} -fno-sanitize-recover=all -Wno-maybe-uninitialized)
    add_link_options(-fsanitize=${KY_SANITIZE})
    # Each of thousands of tests starts a program, which takes half the time where its addresses needn't be corrected.
    add_link_options($<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:-no-pie>)
endif()

option(KY_FUZZ "Build the fuzz targets too; needs clang" OFF)
if(KY_FUZZ)
    add_compile_options(-fsanitize=fuzzer-no-link -w)     # warnings are the other compiler's affair
    add_compile_definitions(__SANITIZE_ADDRESS__)     # only the other compiler says so by itself
endif()

# Work trees share what is compiled: paths below the source folder count as relative. Precompiled headers would save
# nothing: ccache reads them for each file, which takes as long. What a file includes is known from its last compilation
# (CCACHE_DEPEND), so that the preprocessor doesn't run for itself.
find_program(CCACHE ccache)
if(CCACHE)     # it refuses to compile for whoever has no place for what it keeps, such as a user without a home
    execute_process(COMMAND sh -c "place=$(\"$0\" -k cache_dir) && mkdir -p \"$place\" && test -w \"$place\"" ${CCACHE}
                    RESULT_VARIABLE homeless ERROR_QUIET)
endif()
if(CCACHE AND NOT homeless)
    set(launcher env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
                 CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_MAXSIZE=20G ${CCACHE})
    set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
    set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
endif()
# What runs only while a program starts lies together, so half as many pages are mapped for it.
find_program(MOLD mold)
if(MOLD AND NOT WIN32)
    add_link_options(-fuse-ld=mold -Wl,-z,keep-text-section-prefix)
endif()
