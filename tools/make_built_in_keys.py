#!/usr/bin/env python3
"""Writes the installed key map as C++, for a device where its files are damaged. The build runs it.

    tools/make_built_in_keys.py FILE.cpp
"""

import sys
from pathlib import Path

FOLDER = Path(__file__).parent.parent / "data/keymaps"


def text_of(name):
    lines = (FOLDER / name).read_text().splitlines()
    return "".join(f"{line}\n" for line in lines if line and not line.startswith("#"))


Path(sys.argv[1]).write_text(f'''// Written by tools/make_built_in_keys.py: change that, not this.
#include "app/built_in_keys.h"

constinit const std::string_view builtInKeyDefinitions = R"({text_of("keydefs.ini")})";

constinit const std::string_view builtInKeyMap = R"({text_of("keymaps.ini")})";
''')
