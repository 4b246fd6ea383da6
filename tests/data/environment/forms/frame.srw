global type frame from window
    place spot
end type

type place from structure
    long x, y
end type

type area from address within frame
end type

type ok from commandbutton within frame
    string text = "OK"
end type
