// Several sessions encrypt, sign and pack at once.
global type safes from nonvisualobject
end type

public subroutine test_three_at_once ()
    safe mine, first, second
    mine = create safe
    SharedObjectRegister("safe", "first")
    SharedObjectRegister("safe", "second")
    SharedObjectGet("first", first)
    SharedObjectGet("second", second)
    first.post work()
    second.post work()
    mine.work()
    mine.whole + first.whole + second.whole // => long 120
    SharedObjectUnregister("first")
    SharedObjectUnregister("second")
end subroutine
