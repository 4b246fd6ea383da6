// Objects in one transaction. The test's own context agrees to commit, and fails to abort.
global type working from nonvisualobject
end type

public subroutine test_ends ()
    oletxnobject work = create oletxnobject
    work.commit()                                       // => integer -1
    work.newobject("adodb.recordset")                   // => integer 0
    work.recordcount                                    // => long 0
    work.openobject("", "adodb.recordset")              // => integer -16
    work.newobject("adodb.recordset")                   // => integer 0
    work.commit()                                       // => integer 1
    work.abort()                                        // => integer -1
end subroutine
