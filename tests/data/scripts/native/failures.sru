// What goes wrong in a call of a library is a runtime error, and the program goes on.
type pair from structure
    long a, b
end type

global type failures from nonvisualobject
end type

type prototypes
    function long add (long a, long b) library "nativetest.dll"
    function long add_again (long a, long b) library "NativeTest.DLL" alias "add"
    subroutine no_library () library "nowhere.dll"
    subroutine no_function () library "nativetest.dll" alias "nothing;ansi"
    function long write_and_crash (ref long written, longptr missing) library "nativetest.dll"
    function long divide (long a, long b) library "nativetest.dll"
    function long recurse (long depth) library "nativetest.dll"
    subroutine abort () library "libc.so.6"
    function string text_at (longptr address) library "nativetest.dll" alias "same_address"
    function date date_at (longptr address) library "nativetest.dll" alias "same_address"
    subroutine put_text (ref string texts[], longptr address) library "nativetest.dll" alias "put_address"
    function long count_calls () library "nativetest.dll"
    function blob gives_blob () library "nativetest.dll" alias "count_calls"
    function any gives_any () library "nativetest.dll" alias "count_calls"
    function long[] gives_array () library "nativetest.dll" alias "count_calls"
    subroutine takes_any (any value) library "nativetest.dll" alias "count_calls"
    subroutine takes_object (nonvisualobject value) library "nativetest.dll" alias "count_calls"
    subroutine changes_object (ref failures value) library "nativetest.dll" alias "count_calls"
    subroutine takes_more (string first, ...) library "nativetest.dll" alias "count_calls"
    subroutine takes_pair (string first, pair value) library "nativetest.dll" alias "count_calls"
    subroutine changes_pair (ref pair value) library "nativetest.dll" alias "count_calls"
end prototypes

public subroutine test_missing ()
    no_library()                            // fails 14
    no_library()                            // fails 14
    try
        no_function()
    catch (runtimeerror failure)
        Left(failure.text, 44)              // => Error calling external function nothing;ansi
    end try
    add(1, 2) + add_again(3, 4)             // => 10
end subroutine

public subroutine test_crashes ()
    long written, result = 1
    string texts[] = {"text"}
    result = write_and_crash(written, 0)    // fails 15
    written                                 // => 5
    result                                  // => 1
    divide(1, 0)                            // => error 15
    recurse(0)                              // => error 15
    abort()                                 // fails 15
    text_at(16)                             // => error 15
    date_at(16)                             // => error 15
    put_text(texts, 16)                     // fails 15
    add(1, 2)                               // => 3
end subroutine

public subroutine test_what_c_does_not_know ()
    failures me = this
    pair none = null
    long before = count_calls()
    gives_any()                             // fails 10
    gives_array()                           // fails 10
    takes_any(5)                            // fails 10
    takes_object(this)                      // fails 10
    changes_object(me)                      // fails 10
    takes_more("a", 5)                      // fails 10
    takes_pair("a", none)                   // fails 68
    changes_pair(none)                      // fails 68
    count_calls() - before                  // => 1
    gives_blob()                            // fails 10
    takes_more("a")
    count_calls() - before                  // => 4
end subroutine
