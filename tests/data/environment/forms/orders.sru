// Names what others have made.
global type orders from nonvisualobject
end type

public function string shown (forms maker)
    colour ink = colour.green
    return maker.new_frame().area.street.text + String(maker.new_frame().area.street.hint)
end function
