// Asks, and serves "till".
global type till from window
    title = "Till"
    y = 1000, width = 1000, height = 400
    constant boolean is_alone = @ALONE@
    string log
    event acknowledged ovm_ddeack
    event changed ovm_ddedata
    event asked ovm_dderequest
    event left ovm_ddeterminate
end type

// Until what others have said has come.
public subroutine settle ()
    string text
    GetRemote("apple", text, "nobody", "nothing")
    Sleep(0.1)
    Yield()
end subroutine

event open
    if StartServerDDE("till", "desk") <> 1 then log = "not served "
end event

event acknowledged
    log += "ack "
end event

event changed
    string text, application, topic, item
    GetDataDDE(text)
    GetDataDDEOrigin(application, topic, item)
    log += application + "/" + topic + "/" + item + "=" + text + " "
end event

event asked
    SetDataDDE("yes")
end event

event left
    log += "left "
end event
