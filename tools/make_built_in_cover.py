#!/usr/bin/env python3
"""Draws the built-in cover, white inside a thin double frame, and writes its PNG file as C++. The build runs it.

    tools/make_built_in_cover.py FILE.cpp
"""

import struct
import sys
import textwrap
import zlib
from pathlib import Path

WIDTH, HEIGHT = 600, 800
FRAMES = [range(24, 28), range(33, 35)]  # distances from the edge
WHITE_AND_BLACK = b"\xff\xff\xff\x00\x00\x00"


def row(y):
    distances = (min(x, y, WIDTH - 1 - x, HEIGHT - 1 - y) for x in range(WIDTH))
    bits = "".join("1" if any(distance in frame for frame in FRAMES) else "0" for distance in distances)
    return b"\0" + int(bits, 2).to_bytes(WIDTH // 8, "big")


def chunk(kind, data):
    return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))


def png():
    one_bit_palette = struct.pack(">IIBBBBB", WIDTH, HEIGHT, 1, 3, 0, 0, 0)
    pixels = zlib.compress(b"".join(map(row, range(HEIGHT))), 9)
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", one_bit_palette) + chunk(b"PLTE", WHITE_AND_BLACK) +
            chunk(b"IDAT", pixels) + chunk(b"IEND", b""))


if __name__ == "__main__":
    numbers = " ".join(f"0x{byte:02X}," for byte in png())
    Path(sys.argv[1]).write_text(f"""// Written by tools/make_built_in_cover.py: change that, not this.
#include "app/built_in_cover.h"

namespace {{

constexpr uint8_t kBytes[] = {{
{textwrap.fill(numbers, 120, initial_indent="    ", subsequent_indent="    ")}
}};

}} // namespace

constinit const std::span<const uint8_t> builtInCoverPng = kBytes;
""")
