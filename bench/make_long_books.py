#!/usr/bin/env python3
"""Books for book_bench that show whether time grows in proportion.

Writes NAME-1 and NAME-10, the second with ten times as much of one thing: text, chapters, notes, rows, items or floats.
long.epub holds 8 MB of text. The words are invented, and the same at every run.
"""
import argparse
import itertools
import pathlib
import random
import zipfile

SYLLABLES = 'the an in er on re at en ed or is it al ar st to ing se ha as ou le ve co me de hi ri tion ment'.split()
STYLESHEET = 'p { margin: 0; text-indent: 1em } h2 + p { text-indent: 0 } section > p:last-child { margin-bottom: 1em }'
XHTML = '<html xmlns="http://www.w3.org/1999/xhtml"><head><title>Long</title>{}</head><body>{}</body></html>'
CONTAINER = '''<container xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><rootfiles>
<rootfile full-path="book.opf" media-type="application/oebps-package+xml"/></rootfiles></container>'''
PACKAGE = '''<package xmlns="http://www.idpf.org/2007/opf" xmlns:dc="http://purl.org/dc/elements/1.1/" version="2.0">
<metadata><dc:title>Long</dc:title><dc:language>en</dc:language></metadata><manifest>{}
<item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/></manifest><spine toc="ncx">{}</spine></package>'''
FB2 = '''<?xml version="1.0" encoding="utf-8"?><FictionBook xmlns:l="http://www.w3.org/1999/xlink"><description>
<title-info><book-title>Long</book-title><lang>en</lang></title-info></description>
<body><section>{}</section></body><body name="notes">{}</body></FictionBook>'''

chance = random.Random(1)
WORDS = [''.join(chance.choices(SYLLABLES, k=1 + rank.bit_length() // 4)) for rank in range(8000)]
FREQUENCIES = list(itertools.accumulate(1 / rank for rank in range(1, len(WORDS) + 1)))


def words(count):
    return ' '.join(chance.choices(WORDS, cum_weights=FREQUENCIES, k=count))


def repeated(count, piece):
    return '\n'.join(piece(i) for i in range(count))


def paragraph(_):
    return f'<p>“{words(chance.randrange(5, 80))},” <i>{words(2)}</i> {words(10)}.</p>'


def write_epub(path, chapters, paragraphs):
    with zipfile.ZipFile(path, 'w', zipfile.ZIP_DEFLATED) as book:
        book.writestr('mimetype', 'application/epub+zip', zipfile.ZIP_STORED)
        book.writestr('META-INF/container.xml', CONTAINER)
        book.writestr('book.css', STYLESHEET)
        items = repeated(chapters, '<item id="c{0}" href="c{0}.xhtml" media-type="application/xhtml+xml"/>'.format)
        book.writestr('book.opf', PACKAGE.format(items, repeated(chapters, '<itemref idref="c{}"/>'.format)))
        point = '<navPoint><navLabel><text>Chapter {0}</text></navLabel><content src="c{0}.xhtml"/></navPoint>'
        book.writestr('toc.ncx', f'<ncx><navMap>{repeated(chapters, point.format)}</navMap></ncx>')
        for i in range(chapters):
            body = f'<section><h2>Chapter {i}</h2>{repeated(paragraphs, paragraph)}</section>'
            book.writestr(f'c{i}.xhtml', XHTML.format('<link rel="stylesheet" type="text/css" href="book.css"/>', body))


def write_html(path, body):
    path.write_text(XHTML.format('', body), encoding='utf-8')


def write_notes(path, count):
    text = repeated(count, lambda i: f'<p>{words(30)}<a l:href="#n{i}" type="note">{i}</a></p>')
    notes = repeated(count, lambda i: f'<section id="n{i}"><title><p>{i}</p></title><p>{words(15)}</p></section>')
    path.write_text(FB2.format(text, notes), encoding='utf-8')


arguments = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
arguments.add_argument('folder', type=pathlib.Path, help='made when it is missing')
folder = arguments.parse_args().folder
folder.mkdir(parents=True, exist_ok=True)
write_epub(folder / 'long.epub', 100, 250)
for times in 1, 10:
    count = 2000 * times
    write_epub(folder / f'text-{times}.epub', 1, count)
    write_epub(folder / f'chapters-{times}.epub', count // 10, 5)
    write_notes(folder / f'notes-{times}.fb2', count)
    rows = repeated(count, lambda i: f'<tr><td>{i}</td><td>{words(3)}</td><td>{words(12)}</td></tr>')
    write_html(folder / f'rows-{times}.html', f'<table>{rows}</table>')
    write_html(folder / f'items-{times}.html', f'<ol>{repeated(count, lambda _: f"<li>{words(20)}</li>")}</ol>')
    write_html(folder / f'floats-{times}.html', repeated(count // 4, '<div style="float: left">{}</div>'.format))
