#!/usr/bin/env python3
"""Times of windows, menus and lists, in milliseconds of the processor, as medians of several runs.

usage: bench/windows.py [RUNS]
The programs are written for the purpose. They open on DISPLAY, or in memory with OV_SCREEN=memory.
"""
import os
import statistics
import subprocess
import sys
import tempfile

LAUNCHER = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "build", "release", "bin", "orvant")
PROGRAMS = ["first", "windows"]
CONTROLS = ["singlelineedit", "commandbutton", "checkbox", "statictext"]
PICTURES = ["Save!", "Open!", "New!", "Print!", "Close!", "Exit!", "Folder!", "Import!", "Export!", "Preview!"]
KEYS = [*"ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789", *(f"F{number}" for number in range(1, 13))]
MODIFIERS = ["Ctrl+", "Ctrl+Shift+", "Ctrl+Alt+", "Ctrl+Alt+Shift+", "Alt+Shift+"]

FIRST = """global type first from application
end type

type prototypes
    function longlong clock () library "libc.so.6"
end prototypes

event open
    w_form form
    FileOpen("times.txt", fileline, filewrite, fileexclusive, filereplace)
    Open(form)
    Yield()
    FileWrite(1, "a program's first window, 200 controls~t" + String(clock() / 1000.0))
    Close(form)
end event
"""

WINDOWS = """global type windows from application
end type

type prototypes
    function longlong clock () library "libc.so.6"
end prototypes

type variables
    longlong started = 0
end variables

private subroutine tell (string what, long times)
    longlong now = clock()
    FileWrite(1, what + "~t" + String((now - started) / 1000.0 / times))
    started = clock()
end subroutine

event open
    w_form form, others
    w_rows list
    w_tools tools, bars
    m_items items
    long i
    FileOpen("times.txt", fileline, filewrite, fileexclusive, fileappend)
    Open(form)
    Yield()
    started = clock()
    for i = 1 to 20
        Open(others)
        Yield()
        Close(others)
    end for
    tell("a further one", 20)
    for i = 1 to 100
        form.backcolor = 15790320 + Mod(i, 2)
        Yield()
    end for
    tell("a full repaint", 100)
    for i = 1 to 1000
        form.c0.text = String(i)
        Yield()
    end for
    tell("a field changed and shown", 1000)
    form.ChangeMenu(items)
    Yield()
    tell("the first menu of 1,000 items", 1)
    for i = 1 to 10
        form.ChangeMenu(items)
        Yield()
    end for
    tell("a further one", 10)
    Close(form)
    started = clock()
    Open(tools)
    Yield()
    tell("the first window of 60 toolbar buttons", 1)
    for i = 1 to 20
        Open(bars)
        Yield()
        Close(bars)
    end for
    tell("a further one", 20)
    Close(tools)
    Open(list)
    Yield()
    started = clock()
    for i = 1 to 4
        list.rows.AddColumn("Column " + String(i), left, 600)
    end for
    for i = 1 to 100000
        list.rows.AddItem("Row " + String(i) + "~tb~tc~td", 0)
    end for
    Yield()
    tell("a list of 100,000 rows", 1)
    for i = 1 to 200
        Send(Handle(list.rows), 277, 3, 0)  // down by a page
        Yield()
    end for
    tell("another page of it", 200)
    Close(list)
end event
"""


def part(name, kind, within, *fields):
    return f"\ntype {name} from {kind} within {within}\n    " + "\n    ".join(fields) + "\nend type\n"


def window(name, *fields):
    return f"global type {name} from window\n    " + "\n    ".join(fields) + "\nend type\n"


def sources():
    form = window("w_form", "width = 4400, height = 3000") + "".join(
        part(f"c{i}", CONTROLS[i % 4], "w_form", f'text = "Field {i}"',
             f"x = {20 + i % 10 * 420}, y = {20 + i // 10 * 110}, width = 400, height = 90") for i in range(200))
    yield "first/first.sra", FIRST
    yield "first/w_form.srw", form
    yield "windows/windows.sra", WINDOWS
    yield "windows/w_form.srw", form
    yield "windows/w_rows.srw", window("w_rows", "width = 3000, height = 2000") + part(
        "rows", "listview", "w_rows", "width = 2900, height = 1800", "view = listviewreport")
    yield "windows/w_tools.srw", window("w_tools", "width = 7000, height = 3000", 'menuname = "m_tools"')
    yield "windows/m_tools.srm", "global type m_tools from menu\nend type\n" + part("file", "menu", "m_tools", 'text = "File"') + \
        "".join(part(f"tool{i}", "menu", "file", f'text = "Tool {i}"', f'toolbarpicturename = "{PICTURES[i % 10]}"',
                     f'toolbaritemtext = "Tool {i},Does {i}"') for i in range(60))
    yield "windows/m_items.srm", "global type m_items from menu\nend type\n" + "".join(
        part(f"menu{m}", "menu", "m_items", f'text = "Menu {m}"') + "".join(
            part(f"item{m}_{i}", "menu", f"menu{m}", f'text = "Item {i}"',
                 f'shortcut = "{MODIFIERS[m % 5]}{KEYS[i % len(KEYS)]}"') for i in range(100)) for m in range(10))


def main():
    runs = int(sys.argv[1]) if len(sys.argv) > 1 else 5
    times = []
    with tempfile.TemporaryDirectory() as folder:
        for program in PROGRAMS:
            os.mkdir(f"{folder}/{program}")
        for name, text in sources():
            with open(f"{folder}/{name}", "w", encoding="utf-8") as file:
                file.write(text)
        for _ in range(runs + 1):
            for program in PROGRAMS:
                subprocess.run([LAUNCHER, program], cwd=folder, check=True)
            with open(f"{folder}/times.txt", encoding="utf-8") as file:
                times.append([line.rstrip("\n").split("\t") for line in file])
    for line in zip(*times[1:]):  # the first run has compiled the programs
        print(f"{line[0][0]:40}{statistics.median(float(time) for _, time in line):8.2f}")


main()
