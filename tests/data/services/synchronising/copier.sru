global type copier from qxsync
    string told
    int result
    string does                                      // in its events
end type

event event28 (string text)
    if Len(text) > 100 then text = String(Len(text))
    told = told + text + ";"
    if does = "cancel" then cancel()
    if does = "make anew" then this.event create()
    if does = "destroy" then destroy this
end event

event event33 (string text)
    told = told + "1 " + text + ";"
end event

event event24 (string text1, string text2)
    if Len(text1) > 100 then told = told + String(Len(text1)) + "," + String(Len(text2)) + ";" else told = told + text1 + "," + text2 + ";"
end event

event event34 (long value1, long value2)
    told = told + String(value1) + " " + String(value2) + ";"
end event

event event26
    told = told + "26;"
end event

event commandline (ref string commandline)
    if does = "tell" then told = told + "run;"
    if does = "fail" then fail()
end event

event errorreported (string errortext)
    told = told + "error " + errortext + ";"
end event

event endofrun (long exitstatus, ref long runagain)
    told = told + "end " + String(exitstatus) + ";"
    if exitstatus = 5 then runagain = 1
    if exitstatus = 5 and does = "fail at end" then fail()
    if exitstatus = 5 and does = "cancel" then cancel()
end event

public subroutine fail ()
    long zero = 0
    zero = 1 / zero
end subroutine
