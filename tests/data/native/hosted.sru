// For what a host decides: see tests/scripts/external.cpp.
type pair from structure
    byte first
    long second
end type

type sealed from structure
    byte first
    blob seal
    byte last
end type

global type hosted from nonvisualobject
    sealed letter
    string caption = "........"
end type

type prototypes
    function long count_calls () library "nativetest.dll"
    subroutine copy_text (ref string buffer, string text) library "nativetest.dll" alias "copy_text;ansi"
    subroutine put_bad_text (ref string buffer) library "nativetest.dll" alias "put_bad_text;ansi"
    function string bad_text () library "nativetest.dll" alias "bad_text;ansi"
    subroutine as_set (ref byte bytes[8], pair it, long count) library "nativetest.dll" alias "copy_bytes"
    subroutine as_padded (ref byte bytes[8], pair it, long count) library "nativetest.dll" alias "copy_bytes" packing 8
    subroutine rewrite (ref sealed it, string bytes, long count) library "nativetest.dll" alias "copy_bytes;ansi"
end prototypes

public subroutine seal_letter ()
    letter.seal = Blob("abc", encodingutf8)
end subroutine

public function blob rewritten_seal ()
    rewrite(letter, "1x", 2)
    return letter.seal
end function

public function byte rewritten_last ()
    rewrite(letter, "1xyzA", 5)
    return letter.last
end function

public function long directly ()
    return count_calls()
end function

public function long by_name ()
    return this.dynamic count_calls()
end function

public subroutine posted ()
    this.post count_calls()
end subroutine

public subroutine posted_by_name ()
    this.dynamic post count_calls()
end subroutine

public function string with_bad_bytes ()
    string buffer = "    "
    put_bad_text(buffer)
    return buffer + bad_text()
end function

// The second bytes of both.
public function long packings ()
    pair it
    byte set[8], padded[8]
    it.second = 7
    as_set(set, it, 5)
    as_padded(padded, it, 5)
    return set[2] * 10 + padded[2]
end function
