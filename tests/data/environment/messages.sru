global type messages from nonvisualobject
    longptr target = @WINDOW@
end type

public subroutine test_send ()
    int unknown = null
    string text = "hello"
    Send(target, 1024, 2, 40)          // => long 42
    Send(target, 1025, 0, text)        // => long 5
    text                               // => hello
    Send(target, -16384, 0, 0)         // => long 49152
    Send(target, unknown, 0, 0)        // => null long
    Send(0, 1024, 2, 40)               // => long -1
    Send(65535, 1025, 0, "to all")     // => long 1
end subroutine

public subroutine test_post ()
    any unknown = null
    Post(target, 1025, 0, "po" + Fill("s", 40) + "ted")  // => boolean true
    Post(65535, 1025, 0, "again")      // => boolean true
    Post(target, 1025, 0, unknown)     // => null boolean
    Post(0, 1025, 0, "lost")           // => boolean false
    Yield()                            // => boolean true
end subroutine

public function boolean yielded ()
    return Yield()
end function
