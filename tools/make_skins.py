#!/usr/bin/env python3
"""Packs a skin: the files of its source folder, and pictures composed from Debian's bootstrap-icons.

usage: make_skins.py SOURCE_FOLDER OUTPUT_FILE...

Every picture is opaque and of its final size: the states of a button are drawn over each other, small pictures keep
only four steps of transparency, and scaling drops rows.
"""

import functools
import io
import re
import struct
import subprocess
import sys
import zipfile
import zlib
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

ICONS = Path("/usr/share/bootstrap-icons/svg")
ICONS_LICENCE = Path("/usr/share/doc/bootstrap-icons/copyright")

BLACK, WHITE, DISABLED = "#000000", "#FFFFFF", "#AAAAAA"
ICON_SIZE = 64
BUTTON = (96, 96)
TOOL_BUTTON = (120, 112)
QUICK_MENU_BUTTON = (128, 128)
QUICK_MENU_CELL = 240
NOTICE = (240, 160)
BADGE = (96, 96)  # on a cover, below its last line
SCREEN = (1072, 1448)

# Ink, paper and the width of the frame, by the ending of the file name.
STATES = {
    "": (BLACK, WHITE, 0),
    "_pressed": (WHITE, BLACK, 0),
    "_tap": (WHITE, BLACK, 0),
    "_disabled": (DISABLED, WHITE, 0),
    "_selected": (BLACK, WHITE, 4),
}

# Size, the states besides the normal one, and for each name its icon or its pair of icons.
BUTTONS = [
    (BUTTON, [], {"zrq_option_font_size": "type", "zrq_option_orientation": "arrow-clockwise"}),
    (BUTTON, ["_pressed"], {"close": "x-lg"}),
    (BUTTON, ["_pressed", "_disabled"], {"page_back": "chevron-left", "page_next": "chevron-right"}),
    (TOOL_BUTTON, ["_pressed"], {
        "cite_save": "check-lg",
        "cite_previous": "paragraph chevron-up",
        "cite_next": "paragraph chevron-down",
        "cite_paragraph_more": "paragraph plus-lg",
        "cite_paragraph_less": "paragraph dash-lg",
        "cite_sentence_more": "type plus-lg",
        "cite_sentence_less": "type dash-lg",
        "cite_cancel": "x-lg",
    }),
    (TOOL_BUTTON, ["_pressed", "_disabled", "_selected"], {
        "links_back": "arrow-left",
        "links_forward": "arrow-right",
        "links_close": "x-lg",
    }),
    (QUICK_MENU_BUTTON, ["_tap"], {
        "icon_home": "house",
        "icon_toc": "list-ul",
        "icon_bookmarks": "bookmark",
        "icon_bookmarks_alt": "bookmark-check",
        "icon_dictionary": "translate",
        "icon_search": "search",
        "icon_rotate": "arrow-clockwise",
        "icon_settings": "gear",
    }),
]

# Exit, web search, encyclopedia, list of articles, back to the page, search.
DICTIONARY_TOOLS = ["x-lg", "globe", "book", "list-ul", "arrow-return-left", "search"]

QUICK_MENU = [
    ["123", "house", "search"],
    ["bookmark", None, "arrow-clockwise"],
    ["translate", "list-ul", "gear"],
]


def icon(name, x, y, ink=BLACK, size=ICON_SIZE):
    """The icon with its centre at x, y."""
    shapes = re.search(r"<svg[^>]*>(.*)</svg>", (ICONS / f"{name}.svg").read_text(), re.DOTALL).group(1)
    return f'<g fill="{ink}" transform="translate({x - size / 2} {y - size / 2}) scale({size / 16})">{shapes}</g>'


def box(x, y, width, height, color):
    return f'<rect x="{x}" y="{y}" width="{width}" height="{height}" fill="{color}"/>'


def picture(size, content="", paper=WHITE, frame=0):
    width, height = size
    ground = box(0, 0, width, height, BLACK) + box(frame, frame, width - 2 * frame, height - 2 * frame, paper)
    return f'<svg xmlns="http://www.w3.org/2000/svg" width="{width}" height="{height}">{ground}{content}</svg>'


def button(size, icons, ink=BLACK, paper=WHITE, frame=0):
    x, y = size[0] / 2, size[1] / 2
    match icons.split():
        case [subject, action]:
            content = icon(subject, x - 16, y, ink, 56) + icon(action, x + 28, y, ink, 32)
        case _:
            content = icon(icons, x, y, ink)
    return picture(size, content, paper, frame)


def dictionary_tools():
    width, height = BUTTON
    icons = (icon(name, (place + 0.5) * width, height / 2) for place, name in enumerate(DICTIONARY_TOOLS))
    return picture((width * len(DICTIONARY_TOOLS), height), "".join(icons))


def quick_menu():
    cell = QUICK_MENU_CELL
    side = cell * len(QUICK_MENU)
    rules = [box(at, 0, 1, side, BLACK) + box(0, at, side, 1, BLACK) for at in range(cell, side, cell)]
    icons = [icon(name, (column + 0.5) * cell, (row + 0.5) * cell)
             for row, names in enumerate(QUICK_MENU) for column, name in enumerate(names) if name]
    return picture((side, side), "".join(rules + icons), frame=2)


def start_screen(size):
    """The middle is left to the wait picture."""
    name = (f'<text x="{size[0] / 2}" y="{size[1] // 3}" text-anchor="middle" font-family="DejaVu Serif" '
            'font-size="96">Lorivanter</text>')
    return picture(size, name)


def pictures():
    """The SVG text of every picture, by its name."""
    all_pictures = {
        "zrq_wait_icon": button(NOTICE, "hourglass", frame=2),
        "standby": button(BADGE, "moon", frame=2),
        "progress_frame": picture((16, 16), frame=2),
        "progress_slider": picture((16, 16), paper=BLACK),
        "zrq_dict_tools": dictionary_tools(),
        "zrq_qv_quickmenu": quick_menu(),
        "zrq_logo_screen": start_screen(SCREEN),
        "zrq_logo_screen_landscape": start_screen(SCREEN[::-1]),
    }
    for size, states, buttons in BUTTONS:
        for name, icons in buttons.items():
            for state in ["", *states]:
                all_pictures[name + state] = button(size, icons, *STATES[state])
    return all_pictures


def render(svg):
    return subprocess.run(["rsvg-convert"], input=svg.encode(), stdout=subprocess.PIPE, check=True).stdout


@functools.cache  # most rows are like the one above
def unfiltered(row, above, step):
    """A row of a PNG file as its bytes are; `step` of them make a pixel."""
    kind, values = row[0], bytearray(row[1:])
    for i, up in enumerate(above):
        left, corner = (values[i - step], above[i - step]) if i >= step else (0, 0)
        nearest = min(left, up, corner, key=lambda value: abs(left + up - corner - value))
        values[i] = (values[i] + (0, left, up, (left + up) // 2, nearest)[kind]) % 256
    return bytes(values)


def in_sixteen_grays(png):
    """The same opaque, gray picture of an even width with four bits a pixel: a sixth of the bytes to unpack."""
    def chunk(name, content):
        return struct.pack(">I", len(content)) + name + content + struct.pack(">I", zlib.crc32(name + content))

    width, height = struct.unpack_from(">II", png, 16)
    position, packed = 8, b""
    while position < len(png):
        length, name = struct.unpack_from(">I4s", png, position)
        packed += png[position + 8:position + 8 + length] if name == b"IDAT" else b""
        position += length + 12

    rows, grays = io.BytesIO(zlib.decompress(packed)), bytearray()
    step = len(rows.getvalue()) // height // width
    colors = bytes(width * step)
    while row := rows.read(1 + width * step):
        colors = unfiltered(row, colors, step)
        pairs = zip(colors[::2 * step], colors[step::2 * step])
        grays += bytes([0, *(left & 0xF0 | right >> 4 for left, right in pairs)])
    header = struct.pack(">II5B", width, height, 4, 0, 0, 0, 0)
    return png[:8] + chunk(b"IHDR", header) + chunk(b"IDAT", zlib.compress(grays, 9)) + chunk(b"IEND", b"")


def pack(files):
    """The same files always give the same bytes. Pictures are compressed already."""
    packed = io.BytesIO()
    with zipfile.ZipFile(packed, "w") as archive:
        for name, content in sorted(files.items()):
            method = zipfile.ZIP_STORED if name.endswith(".png") else zipfile.ZIP_DEFLATED
            archive.writestr(zipfile.ZipInfo(name), content, method)
    return packed.getvalue()


def main(source_folder, output_files):
    files = {path.name: path.read_bytes() for path in source_folder.iterdir()}
    files["icons-licence.txt"] = ICONS_LICENCE.read_bytes()
    drawings = pictures()
    with ThreadPoolExecutor() as pool:
        files.update(zip((f"{name}.png" for name in drawings), pool.map(render, drawings.values())))
    for name in "zrq_logo_screen.png", "zrq_logo_screen_landscape.png":  # every start waits for one of them
        files[name] = in_sixteen_grays(files[name])

    skin = pack(files)
    for path in output_files:
        path.parent.mkdir(parents=True, exist_ok=True)
        path.write_bytes(skin)


if __name__ == "__main__":
    if len(sys.argv) < 3:
        sys.exit(__doc__)
    main(Path(sys.argv[1]), [Path(name) for name in sys.argv[2:]])
