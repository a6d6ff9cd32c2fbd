#!/usr/bin/env python3
"""Writes src/core/text/generated/char_class_table.cpp from char_classes.txt."""

from pathlib import Path

TABLES = [("kLowCharProps", "kLowCharCount", 0x0000, 0x04A4),
          ("kGreekExtendedProps", "kGreekExtendedCount", 0x1F00, 0x0100)]
WORDS_PER_LINE = 8

tools = Path(__file__).resolve().parent


def read_properties(path):
    properties = {}
    for line in path.read_text().splitlines():
        if not line or line.startswith("#"):
            continue
        word, ranges = line.split(":")
        for part in ranges.split():
            first, _, last = part.partition("-")
            for char in range(int(first, 16), int(last or first, 16) + 1):
                if char in properties:
                    raise SystemExit(f"{path.name}: U+{char:04X} is listed twice")
                if not any(start <= char < start + count for _, _, start, count in TABLES):
                    raise SystemExit(f"{path.name}: U+{char:04X} is in no table")
                properties[char] = int(word, 16)
    return properties


def table_source(name, size_name, start, count, properties):
    lines = [f"const uint16_t {name}[{size_name}] = {{"]
    for row in range(start, start + count, WORDS_PER_LINE):
        chars = range(row, min(row + WORDS_PER_LINE, start + count))
        lines.append("    " + " ".join(f"0x{properties.get(char, 0):04X}," for char in chars) + f" // U+{row:04X}")
    return "\n".join(lines + ["};"])


properties = read_properties(tools / "char_classes.txt")
sources = [table_source(*table, properties) for table in TABLES]
(tools.parent / "src/core/text/generated/char_class_table.cpp").write_text(
    "// Made by tools/make_char_class_table.py from tools/char_classes.txt: change those.\n"
    "// clang-format off\n"
    '#include "core/text/char_classes.h"\n\n' + "\n\n".join(sources) + "\n")
