global type letter from window
    width = 2000, height = 1200
    string told
end type

public subroutine tell (string what)
    told = told + what + ";"
end subroutine

type text from richtextedit within letter
    x = 40, y = 40, width = 1600, height = 800
    toolbar = true
    paperwidth = 21000
end type

event fileexists
    tell("there is " + filename)
    return 1
end event

event inputfieldselected
    tell("in " + fieldname)
end event

event printheader
    tell("header " + String(currentpage) + " " + String(totalpages) + " " + String(currentrow))
end event

event key
    tell("key " + String(key = keyf2) + " " + String(keyflags))
end event

event doubleclicked
    tell("twice")
end event

event getfocus
    tell("came")
end event

event modified
    tell("modified")
end event

event losefocus
    tell("went")
end event

type beside from singlelineedit within letter
    y = 900
end type
