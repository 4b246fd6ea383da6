// Moves toolbars, changes its menu and opens windows by itself, since several of it run at once.
global type twins from application
end type

global long opened, chosen

event open
    tools it
    Open(it)
end event

event close
    message.longparm = opened
end event
