// Several sessions encrypt, sign and pack at once.
global type safes from nonvisualobject
end type

public subroutine test_three_at_once ()
    safe mine, first, second
    long tries
    mine = create safe
    SharedObjectRegister("safe", "first")
    SharedObjectRegister("safe", "second")
    SharedObjectGet("first", first)
    SharedObjectGet("second", second)
    first.post work()
    second.post work()
    mine.work()
    // Questions overtake what was posted.
    while first.whole + second.whole < 80 and tries < 60000
        tries++
        Sleep(0.001)
    end while
    mine.whole + first.whole + second.whole // => long 120
    SharedObjectUnregister("first")
    SharedObjectUnregister("second")
end subroutine
