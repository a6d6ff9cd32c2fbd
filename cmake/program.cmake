# The stand-in for the device's library, the program, and the package that it is released in.
set(ZRQ_UPDATE_SERVER "" CACHE STRING "Where updates are published: https://.../; none when empty")
set(ZRQ_ONLINE_PAGE "" CACHE STRING "A page of more than 100 bytes that tells whether the reader is online")

find_package(CURL REQUIRED)
find_package(OpenSSL REQUIRED)
if(NOT CMAKE_CROSSCOMPILING)
    find_package(SDL2 QUIET)
endif()

set(dravik_folder ${PROJECT_SOURCE_DIR}/platform/dravik)
file(GLOB dravik_sources CONFIGURE_DEPENDS ${dravik_folder}/*.cpp)
list(FILTER dravik_sources EXCLUDE REGEX "window\\.cpp$")
add_library(dravik SHARED ${dravik_sources})
set_target_properties(dravik PROPERTIES CXX_VISIBILITY_PRESET hidden VISIBILITY_INLINES_HIDDEN ON)
target_link_options(dravik PRIVATE LINKER:--version-script=${dravik_folder}/exports.map)
target_link_libraries(dravik PRIVATE Freetype::Freetype PNG::PNG)
if(SDL2_FOUND)
    target_sources(dravik PRIVATE ${dravik_folder}/window.cpp)
    target_link_libraries(dravik PRIVATE SDL2::SDL2)
else()
    target_sources(dravik PRIVATE ${dravik_folder}/no_window.cpp)
endif()
target_include_directories(dravik INTERFACE ${dravik_folder})

target_link_libraries(reader PUBLIC dravik PRIVATE OpenSSL::Crypto ${CMAKE_DL_LIBS}) # and libcurl when it is needed
set_source_files_properties(${PROJECT_SOURCE_DIR}/src/net/addresses.cpp PROPERTIES
    COMPILE_DEFINITIONS "ZRQ_UPDATE_SERVER=\"${ZRQ_UPDATE_SERVER}\";ZRQ_ONLINE_PAGE=\"${ZRQ_ONLINE_PAGE}\"")

# What the program has within itself, for a device whose files are missing or damaged.
function(add_built_in name)
    set(source ${PROJECT_BINARY_DIR}/${name}.cpp)
    set(maker ${PROJECT_SOURCE_DIR}/tools/make_${name}.py)
    add_custom_command(OUTPUT ${source} COMMAND Python3::Interpreter ${maker} ${source} DEPENDS ${maker} ${ARGN} VERBATIM)
    target_sources(reader PRIVATE ${source})
endfunction()

set(key_maps ${PROJECT_SOURCE_DIR}/data/keymaps)
add_built_in(built_in_keys ${key_maps}/keydefs.ini ${key_maps}/keymaps.ini)
add_built_in(built_in_cover)

set(PROGRAM_FILE ${PROJECT_BINARY_DIR}/zrq-qv.app)
add_executable(program ${PROJECT_SOURCE_DIR}/src/device/main.cpp)
set_target_properties(program PROPERTIES OUTPUT_NAME zrq-qv.app)
target_link_libraries(program PRIVATE reader)
add_dependencies(program data)

add_custom_target(root
    COMMAND ${PROJECT_SOURCE_DIR}/tools/make_root ${PROJECT_BINARY_DIR} ${PROJECT_BINARY_DIR}/root
    VERBATIM)
add_dependencies(root data)

set(version_header ${PROJECT_SOURCE_DIR}/src/core/version.h)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${version_header})
file(STRINGS ${version_header} version_line REGEX kApplicationVersion)
string(REGEX MATCH "[0-9]+\\.[0-9]+\\.[0-9]+" application_version "${version_line}")
add_custom_target(release_package
    COMMAND ${CMAKE_COMMAND} -E env STRIP=${CMAKE_STRIP} ${PROJECT_SOURCE_DIR}/tools/make_package
        ${PROGRAM_FILE} ${DATA_FOLDER} ${application_version} ${PROJECT_BINARY_DIR}/package
    VERBATIM)
add_dependencies(release_package program)
