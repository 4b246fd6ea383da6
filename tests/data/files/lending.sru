global type lending from nonvisualobject
    int file
end type

public function string next_line ()
    string line
    if file = 0 then file = FileOpen("f")
    FileRead(file, line)
    return line
end function
