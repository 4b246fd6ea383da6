#!/usr/bin/env python3
"""Writes codepage932.sru: what the functions that count bytes must give, by Python's slices of the bytes."""
import os

TEXT = "a表ｱ\\日表b"  # the second byte of 表 is a backslash
BYTES = TEXT.encode("cp932")
STARTS = [len(TEXT[:i].encode("cp932")) for i in range(len(TEXT) + 1)]


def whole(first, last):
    """Of a cut character, what is no text of its own is left out."""
    for front, back in (0, 0), (0, 1), (1, 0), (1, 1):
        try:
            return BYTES[first + front:last - back].decode("cp932")
        except UnicodeDecodeError:
            pass


def places(sought):
    return [each + 1 for each in STARTS if BYTES.startswith(sought.encode("cp932"), each)]


checks = [("LenA(text)", len(BYTES)), ('LenA("é")', -1), ('AscA("表")', BYTES[1]), ('Asc(CharA("表"))', 0),
          ("CharA(177)", "ｱ"), ("CharA(433)", "ｱ"), ('FillA("a表", 8)', "a表a表a")]
for n in range(len(BYTES) + 1):
    checks += [(f"LeftA(text, {n})", whole(0, n)), (f"RightA(text, {n})", whole(len(BYTES) - n, len(BYTES))),
               (f"MidA(text, {n + 1}, 3)", whole(n, min(n + 3, len(BYTES)))),
               (f'PosA(text, "\\", {n + 1})', min((p for p in places("\\") if p > n), default=0)),
               (f'LastPosA(text, "表", {n})', max((p for p in places("表") if p < n), default=0))]
for first, last in zip(STARTS, STARTS[2:]):
    checks.append((f'ReplaceA(text, {first + 1}, {last - first}, "本")',
                   (BYTES[:first] + "本".encode("cp932") + BYTES[last:]).decode("cp932")))

with open(os.path.join(os.path.dirname(os.path.abspath(__file__)), "codepage932.sru"), "w", encoding="utf-8") as out:
    out.write("// Written by make_codepage932.py.\nglobal type codepage932 from nonvisualobject\nend type\n\n"
              f'public subroutine test_bytes ()\n    string text = "{TEXT}"\n')
    out.writelines(f'    {call:32} // => "{result}"\n' for call, result in checks)
    out.write("end subroutine\n")
