// All that people search by typing the beginning of a row.
global type searching from application
end type

event open
    form it
    Open(it)
end event
