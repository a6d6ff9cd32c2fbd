"""What the programs that maltreat the whole reader share: a device in a folder, and a book that they make."""

import argparse
import os
import shlex
import subprocess
from pathlib import Path

PROJECT = Path(__file__).resolve().parent.parent
SECONDS_UNTIL_HUNG = 600


def argument_parser(description):
    parser = argparse.ArgumentParser(description=description, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("build", type=Path, help="a build folder, such as build/sanitize")
    parser.add_argument("--seed", type=int, default=1)
    parser.add_argument("--emulator", default="", help="for a program that was built for the device")
    return parser


def novel(chapters, paragraphs):
    """A FictionBook with links and notes, whose paragraphs are numbered."""
    def chapter(number):
        text = "".join(f"<p>Paragraph {number}.{i} begins. The water rose over the stones and fell back again, and "
                       f"nobody on the shore spoke of it afterwards.</p>" for i in range(paragraphs))
        return (f"<section id='c{number}'><title><p>Chapter {number}</p></title><p>See <a l:href='#c1'>the first</a>"
                f"<a type='note' l:href='#n'>1</a>.</p>{text}</section>")
    return ("<?xml version='1.0' encoding='utf-8'?><FictionBook xmlns:l='http://www.w3.org/1999/xlink'><body>"
            + "".join(chapter(number + 1) for number in range(chapters))
            + "</body><body name='notes'><section id='n'><p>A note.</p></section></body></FictionBook>")


class Device:
    def __init__(self, options, root):
        self.root = Path(root)
        self.command = shlex.split(options.emulator) + [str(options.build.resolve() / "zrq-qv.app")]
        subprocess.run([PROJECT / "tools/make_root", options.build, self.root], check=True)

    def file(self, path):
        return self.root / "mnt/ext1" / path

    def write(self, path, text):
        self.file(path).parent.mkdir(parents=True, exist_ok=True)
        self.file(path).write_text(text)
        return self.file(path)

    def start(self, book):
        """The running program, which reads its script from stdin and tells the stand-in's log on stdout."""
        reading, writing = os.pipe()
        environment = dict(os.environ, DRAVIK_ROOT=str(self.root), DRAVIK_SCRIPT="/dev/stdin",
                           DRAVIK_LOG=f"/dev/fd/{writing}")
        with open(self.root / "output.txt", "w") as output:
            process = subprocess.Popen(self.command + [str(book)], env=environment, pass_fds=[writing], text=True,
                                       stdin=subprocess.PIPE, stdout=output, stderr=output)
        os.close(writing)
        process.stdout = open(reading, errors="replace")
        return process

    def run(self, book, lines):
        """The exit status, None for a program that hangs, and the lines of the log."""
        process = self.start(book)
        try:
            log, _ = process.communicate("".join(line + "\n" for line in lines), timeout=SECONDS_UNTIL_HUNG)
        except subprocess.TimeoutExpired:
            process.kill()
            return None, process.communicate()[0].splitlines()
        return process.returncode, log.splitlines()

    def last_output(self):
        return "\n".join((self.root / "output.txt").read_text(errors="replace").splitlines()[-40:])
