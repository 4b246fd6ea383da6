global type inner from window
    title = "Inner"
    width = 1200, height = 900
    windowtype = windowresponse
end type

event closequery
    MessageBox("Never", "asked")
end event

public subroutine never ()
    MessageBox("Never", "posted")
end subroutine

type stop from commandbutton within inner
    x = 100, y = 100
    text = "Halt"
end type

event clicked
    parent.post never()
    halt
end event

type leave from commandbutton within inner
    x = 100, y = 200
    text = "Halt close"
end type

event clicked
    parent.post never()
    halt close
end event

type again from commandbutton within inner
    x = 100, y = 300
    text = "Restart"
end type

event clicked
    Restart()
end event

type fail from commandbutton within inner
    x = 100, y = 400
    text = "Fail"
end type

event clicked
    place nowhere
    nowhere.title = "None"
end event
