global type expression from nonvisualobject
end type

public function double value (name_table names)
    return 0
end function

public function string text ()
    return ""
end function
