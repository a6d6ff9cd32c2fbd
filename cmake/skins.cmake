# One skin under two names: the name chooses the quick menu, a row of icons for `touch` and the 3x3 one for `classic`.
set(skin_maker ${PROJECT_SOURCE_DIR}/tools/make_skins.py)
set(skins ${DATA_FOLDER}/skins/touch.zrqskin ${DATA_FOLDER}/skins/classic.zrqskin)
file(GLOB skin_sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/data/skin/*)
add_data(skins
    OUTPUT ${skins}
    COMMAND Python3::Interpreter ${skin_maker} ${PROJECT_SOURCE_DIR}/data/skin ${skins}
    DEPENDS ${skin_maker} ${skin_sources})
