// Opens each window before it closes the last one, so that the numbers of menu items run out once.
global type manymenus from application
end type

event open
    long count
    listed last
    Open(last)
    for count = 1 to 900
        listed next
        Open(next)
        Close(last)
        last = next
        SetNull(next)
    end for
    last.title = "Last"
end event
