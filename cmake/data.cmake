# The target `data` gathers what is installed on the device in DATA_FOLDER: data/ as it stands, and what is made from
# Debian's packages. FONTS_FOLDER stands for the device's own fonts. Tests and instruments find both there.
set(DATA_FOLDER ${PROJECT_BINARY_DIR}/data)
set(FONTS_FOLDER ${PROJECT_BINARY_DIR}/fonts)

find_package(Python3 REQUIRED)
add_custom_target(data ALL)

# Makes a part of the data: takes the arguments of add_custom_command, which must name its OUTPUT.
function(add_data name)
    cmake_parse_arguments(PARSE_ARGV 1 step "" "" "OUTPUT;COMMAND;DEPENDS")
    add_custom_command(${ARGN} VERBATIM)
    add_custom_target(${name} DEPENDS ${step_OUTPUT})
    add_dependencies(data ${name})
endfunction()

file(GLOB_RECURSE plain_files CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR}/data ${PROJECT_SOURCE_DIR}/data/*)
list(FILTER plain_files EXCLUDE REGEX "^(skin|i18n|hyphenation)/") # sources of what other steps make
foreach(file IN LISTS plain_files)
    configure_file(${PROJECT_SOURCE_DIR}/data/${file} ${DATA_FOLDER}/${file} COPYONLY)
endforeach()

set(pattern_converter ${PROJECT_SOURCE_DIR}/tools/make_hyphenation_patterns.py)
file(GLOB pattern_sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/data/hyphenation/*)
add_data(hyphenation_patterns
    OUTPUT ${DATA_FOLDER}/hyph/hyph-en-us.pattern
    COMMAND Python3::Interpreter ${pattern_converter} ${DATA_FOLDER}/hyph
    DEPENDS ${pattern_converter} ${pattern_sources})

find_program(MSGFMT msgfmt REQUIRED)
file(GLOB catalogues CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/data/i18n/*.po)
file(MAKE_DIRECTORY ${DATA_FOLDER}/i18n)
foreach(catalogue IN LISTS catalogues)
    cmake_path(GET catalogue STEM language)
    add_data(catalogue_${language}
        OUTPUT ${DATA_FOLDER}/i18n/${language}.mo
        COMMAND ${MSGFMT} --check --output-file ${DATA_FOLDER}/i18n/${language}.mo ${catalogue}
        DEPENDS ${catalogue})
endforeach()

include(${CMAKE_CURRENT_LIST_DIR}/skins.cmake)

# The files that the patterns name; a pattern without any stops the build.
function(find_fonts variable)
    set(${variable})
    foreach(pattern IN LISTS ARGN)
        file(GLOB files ${pattern})
        if(NOT files)
            message(FATAL_ERROR "There is no font ${pattern}: run tools/install_packages")
        endif()
        list(APPEND ${variable} ${files})
    endforeach()
    return(PROPAGATE ${variable})
endfunction()

set(truetype /usr/share/fonts/truetype)
set(liberation_folder ${truetype}/liberation2) # Debian 13 has its files in the other
if(NOT EXISTS ${liberation_folder})
    set(liberation_folder ${truetype}/liberation)
endif()
find_fonts(fonts
    ${truetype}/paratype/*.ttf
    ${truetype}/dejavu/DejaVuSans.ttf
    ${truetype}/dejavu/DejaVuSans-Bold.ttf
    ${truetype}/dejavu/DejaVuSansMono.ttf
    ${truetype}/dejavu/DejaVuSansMono-Bold.ttf
    ${truetype}/dejavu/DejaVuSerif.ttf
    ${truetype}/dejavu/DejaVuSerif-Bold.ttf
    ${liberation_folder}/*.ttf
    ${truetype}/freefont/FreeSans*.ttf
    ${truetype}/freefont/FreeSerif.ttf # its other styles lack the letters of formulas
    /usr/share/fonts-droid-fallback/truetype/DroidSansFallback.ttf # the "Full" file lacks Hangul
    /usr/share/texmf/fonts/opentype/public/tex-gyre-math/texgyretermes-math.otf)
file(MAKE_DIRECTORY ${FONTS_FOLDER})
foreach(font IN LISTS fonts)
    cmake_path(GET font FILENAME name)
    file(CREATE_LINK ${font} ${FONTS_FOLDER}/${name} SYMBOLIC)
endforeach()

# The fonts that are installed with the reader, because its skin and its default settings name them: one for text, what
# it lacks in letters and in signs, and the letters of formulas.
find_fonts(installed_fonts
    ${truetype}/paratype/PTF*.ttf
    ${truetype}/dejavu/DejaVuSerif.ttf
    ${truetype}/dejavu/DejaVuSerif-Bold.ttf
    ${truetype}/dejavu/DejaVuSans.ttf
    ${truetype}/dejavu/DejaVuSans-Bold.ttf
    /usr/share/texmf/fonts/opentype/public/tex-gyre-math/texgyretermes-math.otf)
foreach(font IN LISTS installed_fonts)
    cmake_path(GET font FILENAME name)
    configure_file(${font} ${DATA_FOLDER}/fonts/${name} COPYONLY)
endforeach()
configure_file(/usr/share/doc/fonts-paratype/copyright ${DATA_FOLDER}/fonts/LICENSE-PT-Serif.txt COPYONLY)
configure_file(/usr/share/doc/fonts-dejavu-core/copyright ${DATA_FOLDER}/fonts/LICENSE-DejaVu.txt COPYONLY)
configure_file(/usr/share/doc/fonts-texgyre-math/copyright ${DATA_FOLDER}/fonts/LICENSE-TeX-Gyre.txt COPYONLY)
