// An event fails, or closes the window, while a script waits for an answer.
global type interrupted from application
end type

global string told
global long answer

event open
    form it
    Open(it)
end event

event systemerror
    told += "error "
    MessageBox("Error", "Number " + String(error.number))
    told += String(error.number) + " "
end event

event close
    message.longparm = answer + 10
end event
