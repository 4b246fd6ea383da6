global type form from window
    title = "Dropped"
    width = 2600, height = 1400
end type

event open
    note.SetData("text/plain", "Ada")
end event

public subroutine tell (string what, olecontrol about)
    string text = "-"
    about.GetData(13, text)
    result.text = result.text + what + " " + text + ";"
    if last.text = what then Close(this)
end subroutine

type note from olecontrol within form
    x = 40, y = 40, width = 1200, height = 1000
    displaytype = oledisplayicon
    dragauto = true
    dragicon = "Cross!"
end type

type target from olecontrol within form
    x = 1300, y = 40, width = 1200, height = 1000
    displaytype = oledisplayicon
    droptarget = true
end type

event dragenter
    boolean is_refused = refuses.checked
    tell("enter", this)
    if is_refused then return -1
end event

event dragwithin
    string now = last.text
    if now = "within" then Close(parent)
    if now = "refused" then return -1
end event

event dragleave
    tell("leave", this)
end event

event dragdrop
    tell("drop", this)
end event

type refuses from checkbox within form
    x = 1300, y = 1100, width = 600, height = 100
    text = "Refuses"
end type

type result from statictext within form
    x = 40, y = 1100, width = 1200, height = 100
end type

// The form closes in this event.
type last from singlelineedit within form
    x = 2000, y = 1100, width = 400, height = 100
end type
