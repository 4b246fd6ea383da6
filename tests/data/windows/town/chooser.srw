global type chooser from window
    windowtype = windowresponse
    string chosen
end type

event open
    chosen = message.stringparm
    name.text = chosen
    this.post finish()
end event

event closequery
    message.stringparm = "of another script"
end event

event close
    chosen = "changed"
end event

public subroutine finish ()
    if chosen = "a field" then CloseWithReturn(this, chosen) else CloseWithReturn(this, name.text)
end subroutine

type name from singlelineedit within chooser
end type
