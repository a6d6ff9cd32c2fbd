"""What the programs that maltreat the whole reader share: a device in a folder, the running program, a book."""

import argparse
import contextlib
import os
import shlex
import signal
import subprocess
import threading
from pathlib import Path

PROJECT = Path(__file__).resolve().parent.parent
SECONDS_UNTIL_HUNG = 120
# The program's own handler of signals would keep the sanitizer from telling where a crash was.
SANITIZER_OPTIONS = {"ASAN_OPTIONS": "handle_segv=2:handle_abort=2", "UBSAN_OPTIONS": "print_stacktrace=1"}


def argument_parser(description):
    parser = argparse.ArgumentParser(description=description, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("build", type=Path, help="a build folder, such as build/sanitize")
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


class Ended(Exception):
    """The program has ended before its time, or not well."""


class Reader:
    """The running program. It reads its script from a pipe, and writes the stand-in's log to another."""

    def __init__(self, device, book):
        reading, writing = os.pipe()
        environment = dict(os.environ, DRAVIK_ROOT=str(device.root), DRAVIK_SCRIPT="/dev/stdin",
                           DRAVIK_LOG=f"/dev/fd/{writing}", **SANITIZER_OPTIONS)
        with open(device.root / "output.txt", "w") as output:
            self.process = subprocess.Popen(device.command + [str(book)], env=environment, pass_fds=[writing],
                                            bufsize=0, stdin=subprocess.PIPE, stdout=output, stderr=output)
        os.close(writing)
        self.log = open(reading, errors="replace")
        self.script = []
        self.is_killed = False

    def __enter__(self):
        return self

    def __exit__(self, failure, *_):
        self.end()
        self.log.close()
        if not failure and self.process.returncode not in (0, -signal.SIGKILL if self.is_killed else 0):
            raise self.ending()

    def send(self, lines):
        self.script.append(lines)
        with contextlib.suppress(BrokenPipeError):  # the end of the log tells of that
            self.process.stdin.write(f"{lines}\n".encode())

    def do(self, lines):
        """Gives what was logged until the lines had been carried out."""
        self.send(f"{lines}\nnote done")
        log = self.read_until("note done")
        if log[-1:] != ["note done"]:
            raise self.ending()
        return log

    def end(self):
        """As the device ends it."""
        self.process.stdin.close()
        self.read_until(None)
        self.process.wait()

    def kill(self):
        self.is_killed = True
        self.process.kill()

    def read_until(self, last):
        watchdog = threading.Timer(SECONDS_UNTIL_HUNG, self.process.kill)
        watchdog.daemon = True
        watchdog.start()
        lines = []
        while lines[-1:] != [last] and (line := self.log.readline()):
            lines.append(line.rstrip("\n"))
        watchdog.cancel()
        return lines

    def ending(self):
        status = self.process.wait()
        return Ended("the program hangs" if status == -signal.SIGKILL else f"the program ended with status {status}")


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

    def bind_keys(self, commands):
        """Gives keys other commands while the page is shown."""
        key_map = self.file("system/share/zrq/keymaps/keymaps.ini")
        lines = "".join(f"{key}={command}\n" for key, command in commands.items())
        key_map.write_text(key_map.read_text().replace("[menu]\n", lines + "[menu]\n"))  # at the end of [main]

    def start(self, book):
        return Reader(self, book)

    def output(self):
        return (self.root / "output.txt").read_text(errors="replace")

    def last_output(self):
        return "\n".join(self.output().splitlines()[-80:])
