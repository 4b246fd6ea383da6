global type form from window
    title = "First"
    width = 1400, height = 700
    long clicks, refused
end type

event constructor
    title = title + " window"
end event

event open
    done.text = "&Press me"
end event

event closequery
    refused++
    if refused = 1 then
        done.text = "Really?"
        return 1
    end if
end event

type done from commandbutton within form
    x = 300, y = 160, width = 600
end type

event constructor
    text = "made"
end event

event clicked
    clicks++
    text = "Done " + String(clicks)
end event

type other from commandbutton within form
    x = 300, y = 320, width = 600
    text = "&Other"
    cancel = true
end type

event clicked
    done.enabled = not done.enabled
end event
