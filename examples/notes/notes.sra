// An editor for formatted notes, with a ribbon bar, a status bar and a dark theme.
global type notes from application
end type

event open
    editor it
    Open(it)
end event
