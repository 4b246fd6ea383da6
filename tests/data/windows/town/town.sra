// Windows answer with their own texts, which end with them.
global type town from application
end type

global int wrong

event open
    chooser it
    OpenWithParm(it, "the text of a control")
    if message.stringparm <> "the text of a control" then wrong = wrong + 1
    OpenWithParm(it, "a field")
    if message.stringparm <> "a field" then wrong = wrong + 2
end event

event close
    message.longparm = wrong
end event
