// Uses a sheet, and is none.
global type reader from nonvisualobject
end type

public function string read ()
    sheet shown
    shown = create sheet
    return "read " + shown.preview()
end function
