"""The other party: writes what tool.sra reads, and reads what it writes, in processes of their own.

usage: party.py LAUNCHER LIBRARY CASE, in an empty folder
"""
import configparser
import fcntl
import itertools
import os
import resource
import signal
import socket
import sqlite3
import subprocess
import sys
import xml.parsers.expat
from pathlib import Path

LAUNCHER, LIBRARY, CASE = sys.argv[1:]
LIMIT = 32765
# The number of the encoding, its name here, its mark, the user's locale and some letters that it has.
ENCODINGS = [
    (0, "utf-8", b"", "C", "ä€😀"),
    (0, "cp1252", b"", "de_DE.CP1252", "ä€"),
    (0, "shift_jis", b"", "ja_JP.SJIS", "表ソ"),
    (1, "utf-16-le", b"\xff\xfe", "C", "ä\u0a0d\u0d00\u0100😀"),
    (2, "utf-8", b"\xef\xbb\xbf", "C", "ä€😀"),
    (3, "utf-16-be", b"\xfe\xff", "C", "ä\u0a0d\u0d00\u0100😀"),
]


def start(*words, locale="C", room=None, path=""):
    def fill_disk():
        signal.signal(signal.SIGXFSZ, signal.SIG_IGN)
        resource.setrlimit(resource.RLIMIT_FSIZE, (room, room))

    return subprocess.Popen([LAUNCHER, LIBRARY, *map(str, words)], preexec_fn=None if room is None else fill_disk,
                            stdin=subprocess.PIPE, stdout=subprocess.PIPE, stderr=subprocess.PIPE,
                            env={**os.environ, "LC_ALL": locale, "HOME": os.getcwd(), "PATH": path})


def answers(process, given=b""):
    output, errors = process.communicate(given)
    assert process.returncode == 0, errors
    return output.decode("utf-16-le").split("\1")[:-1]


def ask(*words, **how):
    return answers(start(*words, **how))


def same(got, wanted, *context):
    for place, (one, other) in enumerate(itertools.zip_longest(got, wanted)):
        assert one == other, (context, place, repr(one)[:80], repr(other)[:80])


def some_lines(name, mark, letters):
    """Among them some whose end is parted by the end of a block of 65,536 or 256 bytes."""
    first = "w" * ((65536 - len(mark)) // len("w".encode(name)) - 1)
    short = ["z" * length for length in (126, 127, 128, 254, 255, 256) for _ in range(5)]
    return [first, "", "", letters, "x" * 40000, "y" * LIMIT, letters[0] * 70000] + short + ["many" * 9] * 2000


def lines_are_read():
    for _, name, mark, locale, letters in ENCODINGS:
        lines = some_lines(name, mark, letters)
        # A lone CR and a lone LF would make a pair.
        ends = itertools.cycle(["\r\n", "\n", "\r", "\r\n", "\r\n"])
        data = mark + ("".join(line + next(ends) for line in lines) + "last").encode(name)
        Path("f").write_bytes(data)
        lines.append("last")
        whole = [f"{len(line.encode(name))} {line}" for line in lines] + ["-100"]
        parts = [line[at:at + LIMIT] for line in lines for at in range(0, len(line) + 1, LIMIT)]
        cut = [f"{min(len(part.encode(name)), LIMIT)} {part}" for part in parts] + ["-100"]
        same(ask("lines", "f", "long", "alone", locale=locale), whole, name)
        same(ask("lines", "f", "short", "shared", locale=locale), cut, name)
        if not mark:
            same(answers(start("lines", "/dev/stdin", "short", "shared", locale=locale), data), cut, name, "pipe")


def readers_may_leave():
    os.mkfifo("pipe")
    writer = start("write", "pipe", "replace", "x" * 60, 100000)
    with open("pipe", "rb") as pipe:
        pipe.readline()
    written, _ = answers(writer)
    assert int(written) < 100000


def zero_units_are_passed():
    for name, mark in ("utf-16-le", b"\xff\xfe"), ("utf-16-be", b"\xfe\xff"):
        Path("f").write_bytes(mark + "a\0\0b\nc".encode(name) + b"!")
        same(ask("lines", "f", "long", "alone"), ["2 a", "0 ", "2 b", "3 c\ufffd", "-100"])
        same(ask("lines", "f", "short", "alone"), ["8 a", "3 c\ufffd", "-100"])
    Path("f").write_bytes(b"a\0b\n\xffc\n")
    same(ask("lines", "f", "long", "alone"), ["3 a", "2 \ufffdc", "-100"])


def lines_are_written():
    for number, name, mark, locale, letters in ENCODINGS:
        lines = some_lines(name, mark, letters)
        Path("source").write_text("\n".join(lines) + "\n", encoding="utf-8-sig")
        for form in "long", "short":
            Path("f").unlink(missing_ok=True)
            ask("copy", "source", form, "f", number, locale=locale)
            data = Path("f").read_bytes()
            assert data.startswith(mark)
            wanted = lines if form == "long" else [line.encode(name)[:LIMIT].decode(name, "ignore") for line in lines]
            same(data[len(mark):].decode(name).split("\r\n"), wanted + [""], name, form)
    assert os.stat("f").st_blocks * 512 < len(data) + 65536, "reserved room is given back"
    start("copy", "source", "short", "failed", 3, "fail").communicate()
    assert Path("failed").read_bytes() == data, "a program that fails has written all the same"


def refusal_changes_nothing():
    for data in b"plain\r\n", b"\xff\xfew\0", b"":
        Path("f").write_bytes(data)
        same(ask("write", "f", "replace", "a", 1), ["0", "-1"])
        assert Path("f").read_bytes() == data
    data = b"\xef\xbb\xbfheld\r\n"
    Path("f").write_bytes(data)
    with open("f", "r+b") as held:
        fcntl.lockf(held, fcntl.LOCK_EX)
        same(ask("write", "f", "replace", "a", 1), ["0", "-1"])
        same(ask("lines", "f", "long", "alone"), ["4 held", "-100"])
    assert Path("f").read_bytes() == data


def namesake_counts_for_settings_only():
    os.mkdir("bin")
    Path("bin/f").write_text("[s]\nk=there\n", encoding="utf-16")
    same(ask("get", "f", "s", "k", path="/none:bin"), ["there"])
    same(ask("lines", "f", "long", "alone", path="bin"), ["-1"])
    same(ask("write", "f", "replace", "a", 1, path="bin"), ["1", "1"])
    same(ask("get", "f", "s", "k", path="bin"), ["none"])


def writers_lose_nothing():
    tags, keys = "abcd", range(60)
    Path("f.ini").touch()
    writers = [start("write", "log", "append", tag, 5000) for tag in tags]
    others = [start("set", "f.ini", *(word for n in keys for word in ("s", f"{tag}{n}", n))) for tag in tags]
    others += [start("register", r"HKEY_USERS\a\b", *(f"{tag}{n}" for n in range(5))) for tag in tags]
    for each in writers:
        same(answers(each), ["5000", "1"])
    for each in others:
        assert set(answers(each)) == {"1"}
    lines = Path("log").read_text("utf-8-sig").splitlines()
    same(sorted(lines, key=lambda line: line[0]), [f"{tag} {n}" for tag in tags for n in range(5000)])
    read = configparser.ConfigParser()
    read.read("f.ini")
    assert dict(read["s"]) == {f"{tag}{n}": str(n) for tag in tags for n in keys}
    registry = ".config/orvant/registry.db"
    assert sqlite3.connect(registry).execute("SELECT count(*) FROM key_values").fetchone() == (20,)
    assert os.stat(registry).st_mode & 0o77 == 0


def full_disk_is_an_error():
    same(ask("write", "/dev/full", "replace", "a", 1), ["0", "1"])
    for mode in "append", "replace":
        told, _ = ask("write", mode, mode, "a", 10**6, room=700_000)
        assert Path(mode).read_bytes().count(b"\r\n") == int(told) < 10**6
    same(ask("write", "new", "append", "a", 1, room=2), ["0", "-1"])
    same(ask("duplicate", "append", "new", room=1000), ["-2"])
    assert not os.path.exists("new")
    Path("f").write_bytes(b"[s]\nk=v\nl=w\n")
    same(ask("set", "f", "s", "k", "a-longer-one", room=14), ["-1"])
    same(ask("duplicate", "append", "f", room=1000), ["-2"])
    assert Path("f").read_bytes() == b"[s]\nk=v\nl=w\n"


def settings_keep_their_file():
    for (_, name, mark, locale, letters), end in zip(ENCODINGS, itertools.cycle(["\r\n", "\n"])):
        before = ["; " + letters, "[One]", "Old  =  value", f"{letters}: kept ", "", "# about two", "[Two]", "b=2"]
        after = before[:2] + [f"Old  =  {letters}", before[3], "new=1"] + before[4:] + ["c=3", "[Three]", "d=4", ""]
        Path("f").write_bytes(mark + end.join(before).encode(name))
        changes = "ONE", "old", letters, "one", "new", 1, "Two", "c", 3, "Three", "d", 4
        same(ask("set", "f", *changes, locale=locale), "1111", name)
        data = Path("f").read_bytes()
        assert data == mark + end.join(after).encode(name), data
        read = configparser.ConfigParser()
        read.read_string(data[len(mark):].decode(name))
        assert [read["One"]["old"], read["One"]["new"], read["Two"]["c"], read["Three"]["d"]] == [letters, *"134"]
        same(ask("get", "f", "one", "old", locale=locale), [letters])


def xml_verdicts_agree():
    texts = ["<a/>", "", " ", "text", "<a>", "<a></b>", "<a/><b/>", "<a/>x", "<a b='1' b='2'/>", "<a b=1/>", "<1/>",
             "<a b='<'/>", "<a>&amp;&#x1F600;</a>", "<a>&e;</a>", "<a>&#0;</a>", "<a>\1</a>", "<a>&</a>", "<a>]]></a>",
             "<a><![CDATA[<]]></a>", "<!-- a -- b --><a/>", "<?p x?><a/><!---->", " <?xml version='1.0'?><a/>",
             "<p:a xmlns:p='u'/>", "<p:a/>", "<a xmlns:p='u' xmlns:q='u' p:b='' q:b=''/>", "<a/>\0", "<a/>\0<b/>",
             "<!DOCTYPE a [<!ENTITY e '<b/>'>]><a>&e;</a>", "<!DOCTYPE a [<!ENTITY e '<b>'>]><a>&e;</a>",
             "<!DOCTYPE a [<!ENTITY e '&e;'>]><a>&e;</a>", "<!DOCTYPE a SYSTEM 'none.dtd'><a>&e;</a>",
             "<!DOCTYPE a [<!ENTITY e SYSTEM 'none'>]><a>&e;</a>", "<!DOCTYPE b [<!ELEMENT b EMPTY>]><a>x</a>"]
    documents = [text.encode() for text in texts] + [
        b"<a>\xe4</a>", b"<?xml version='1.0' encoding='ISO-8859-1'?><a>\xe4</a>", "<ä/>".encode("utf-16"),
        "<ä/>".encode("utf-8-sig"), b"<?xml version='1.0' encoding='UTF-16'?><a/>", "<a/>\0".encode("utf-16")]

    def verdict(document):
        try:
            return xml.parsers.expat.ParserCreate(namespace_separator=" ").Parse(document, True) and "0"
        except xml.parsers.expat.ExpatError:
            return "-1"

    laughs = "".join(f"<!ENTITY e{n + 1} '{f'&e{n};' * 10}'>" for n in range(12))
    bombs = [f"<!DOCTYPE a [<!ENTITY e0 'ha'>{laughs}]><a>&e12;</a>",
             f"<!DOCTYPE a [<!ENTITY e0 'ha'>{laughs}]><a b='&e12;'/>",
             f"<!DOCTYPE a [<!ENTITY e '{'x' * 100000}'>]><a>{'&e;' * 100000}</a>", "<a>" * 100000 + "</a>" * 100000]
    wanted = [verdict(document) for document in documents] + ["-1"] * len(bombs)
    documents += [bomb.encode() for bomb in bombs]
    for number, document in enumerate(documents):
        Path(str(number)).write_bytes(document)
    same(zip(documents, ask("xml", *range(len(documents)))), zip(documents, wanted))


def xml_uses_no_network():
    server = socket.create_server(("127.0.0.1", 0))
    server.setblocking(False)
    there = f"http://127.0.0.1:{server.getsockname()[1]}/x"
    named = "<a xmlns:x='http://www.w3.org/2001/XMLSchema-instance' x:noNamespaceSchemaLocation='%s'/>"
    Path("a.xsd").write_text(f"<schema xmlns='http://www.w3.org/2001/XMLSchema'><include schemaLocation='{there}'/></schema>")
    for text in (f"<!DOCTYPE a SYSTEM '{there}'><a/>", named % there, named % "a.xsd",
                 f"<?oasis-xml-catalog catalog='{there}'?><!DOCTYPE a PUBLIC 'p' 'none'><a/>"):
        Path("f").write_text(text)
        output, shown = start("validate", "f").communicate(timeout=60)
        assert output.decode("utf-16-le") == "-1\1" and shown.count(b"XML Parser\n") == 1, (text, shown)
    try:
        server.accept()
    except BlockingIOError:
        return
    assert False, "somebody has connected"


globals()[CASE]()
