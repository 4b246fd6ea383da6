// Texts, blobs and dates cross to C and back. ANSI is UTF-8 in the tests.
global type texts from nonvisualobject
    string field = "........"
end type

type prototypes
    function long units (string text) library "nativetest.dll"
    function long units_lent (readonly string text) library "nativetest.dll" alias "units"
    function long units_of_variable (ref string text) library "nativetest.dll" alias "units"
    function long bytes (string text) library "nativetest.dll" alias "bytes;ansi"
    function long bytes_lent (readonly string text) library "nativetest.dll" alias "bytes;first;ANSI;last"
    function long bytes_of_variable (ref string text) library "nativetest.dll" alias "bytes;other;Ansi"
    function long bytes_of_units (string text) library "nativetest.dll" alias "bytes;ansible"
    function string same_text (string text) library "nativetest.dll" alias "same_address"
    function string same_ansi (string text) library "nativetest.dll" alias "same_address;ansi"
    function string bad_text () library "nativetest.dll" alias "bad_text;ansi"
    subroutine copy_units (ref string buffer, string text) library "nativetest.dll"
    subroutine copy_text (ref string buffer, string text) library "nativetest.dll" alias "copy_text;ansi"
    function string fill_units (ref string buffer, long byte, long count) library "libc.so.6" alias "memset"
    subroutine fill_copy (string buffer, long byte, long count) library "nativetest.dll" alias "fill_bytes"
    subroutine fill_ansi (ref string buffer, long byte, long count) library "nativetest.dll" alias "fill_bytes;ansi"
    subroutine put_bad_text (ref string buffer) library "nativetest.dll" alias "put_bad_text;ansi"
    function char next_ansi (char value) library "nativetest.dll" alias "next_byte;ansi"
    subroutine step_ansi (ref char value) library "nativetest.dll" alias "step_byte;ansi"
    subroutine leave_ansi (ref char value) library "nativetest.dll" alias "same_address;ansi"
    subroutine fill_chars (ref char buffer[6], string text) library "nativetest.dll" alias "copy_text;ansi"
    subroutine from_chars (ref string buffer, char text[4], long count) library "nativetest.dll" alias "copy_bytes;ansi"
    subroutine swap (ref string pair[]) library "nativetest.dll" alias "swap_addresses"
    subroutine swap_ansi (ref string pair[]) library "nativetest.dll" alias "swap_addresses;ansi"
    function long SQLConfigDataSource (longptr window, long request, string driver,
        readonly string attributes) library "nativetest.dll" alias "SQLConfigDataSource;ansi"
    subroutine copy_blob (ref blob buffer, blob data, long count) library "nativetest.dll" alias "copy_bytes"
    function longptr address_of (blob data) library "nativetest.dll" alias "same_address"
    function date eve_date () library "nativetest.dll" alias "eve"
    function time eve_time () library "nativetest.dll" alias "eve"
    function datetime eve () library "nativetest.dll"
    function longptr eve_address () library "nativetest.dll" alias "eve"
    function time time_at (longptr address) library "nativetest.dll" alias "same_address"
    function long of_date (date value) library "nativetest.dll" alias "day_and_hour"
    function long of_time (readonly time value) library "nativetest.dll" alias "day_and_hour"
    function long of_datetime (datetime value) library "nativetest.dll" alias "day_and_hour"
    subroutine step_date (ref date value) library "nativetest.dll" alias "step_moment"
    subroutine step_time (ref time value) library "nativetest.dll" alias "step_moment"
    subroutine step_datetime (ref datetime value) library "nativetest.dll" alias "step_moment"
    subroutine put_address (ref datetime value, longptr address) library "nativetest.dll"
end prototypes

public subroutine test_going_there ()
    string nothing = null, empty, euros = "€€€"
    units("a€😀")                           // => 4
    units(empty)                            // => 0
    units(nothing)                          // => -1
    units_lent(euros)                       // => 3
    units_lent(empty)                       // => 0
    units_of_variable(empty)                // => 0
    units_of_variable(nothing)              // => -1
    bytes("a€😀")                           // => 8
    bytes(nothing)                          // => -1
    bytes(Left("😀", 1))                    // => 1
    bytes_lent("€€€")                       // => 9
    bytes_lent(euros)                       // => 9
    bytes_of_variable(euros)                // => 9
    bytes_of_units("abc")                   // => 1
    euros                                   // => €€€
    nothing                                 // => null string
    fill_copy(euros, 0, 6)
    euros                                   // => €€€
    string attributes = "DSN=a;Database=b;"
    SQLConfigDataSource(0, 1, "x;y", attributes)  // => 2
    attributes                              // => DSN=a;Database=b;
end subroutine

public subroutine test_results ()
    string nothing = null
    same_text("a€😀")                       // => a€😀
    same_ansi("a€😀")                       // => a€😀
    same_text(nothing)                      // => ""
    same_ansi(nothing)                      // => ""
    bad_text()                              // => ""
    next_ansi("a")                          // => character b
end subroutine

public subroutine test_buffers ()
    long turn
    for turn = 1 to 2
        // The literal stays what it is.
        string buffer = "abcdefgh"
        Len(buffer)                         // => 8
        copy_units(buffer, "€1")
        buffer                              // => €1
    end for
    string grown = "a"
    grown += "bcdefgh"
    copy_units(grown, "xy")
    grown += "z"
    grown                                   // => xyz
    grown + fill_units(grown, 0, 2)         // => xyz
    copy_text(field, "€1")
    field                                   // => €1
    // All the room, without an end.
    string two = "ab"
    fill_ansi(two, 120, 6)
    two                                     // => xxxxxx
    put_bad_text(two)
    two                                     // => ""
    // What the code page lacks comes back when nothing was written.
    string half = Left("😀", 1)
    bytes_of_variable(half)
    half + Right("😀", 1)                   // => 😀
end subroutine

public subroutine test_ansi_chars ()
    char c = "a", buffer[6] = "??????", text[4] = "a€€"
    string copy = "    "
    step_ansi(c)
    c                                       // => b
    c = "€"
    leave_ansi(c)
    c                                       // => €
    fill_chars(buffer, "a€b")
    string whole = buffer
    whole                                   // => a€b
    from_chars(copy, text, 4)
    Left(copy, 2)                           // => a€
end subroutine

public subroutine test_texts_that_change_places ()
    string pair[] = {"first€", "second"}
    swap(pair)
    pair[1] + pair[2]                       // => secondfirst€
    swap_ansi(pair)
    pair[1] + pair[2]                       // => first€second
    pair[1] = null
    swap(pair)
    pair[1]                                 // => second
    pair[2]                                 // => null string
end subroutine

public subroutine test_blobs ()
    blob buffer = Blob("abcd", encodingutf8), nothing = null
    copy_blob(buffer, Blob("xyz", encodingutf8), 2)
    buffer                                  // => blob xycd
    address_of(nothing)                     // => 0
end subroutine

public subroutine test_dates ()
    date day = eve_date(), never = null
    time hour = time_at(0)
    datetime both = eve()
    day                                     // => date 2026-12-24
    eve_time()                              // => time 18:30:05
    hour                                    // => time 00:00:00
    of_date(day)                            // => 2418
    of_date(never)                          // => -1
    of_time(hour)                           // => 0
    of_datetime(both)                       // => 2418
    step_date(day)
    step_time(hour)
    step_datetime(both)
    day                                     // => date 2026-12-25
    hour                                    // => time 01:00:00
    both                                    // => datetime 2026-12-25 19:30:05
    put_address(both, eve_address())
    both                                    // => datetime 2026-12-24 18:30:05
    put_address(both, 0)
    both                                    // => null datetime
end subroutine
