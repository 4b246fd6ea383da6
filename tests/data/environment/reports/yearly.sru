global type yearly from sheet
end type

public function string summary ()
    return "sum"
end function

public function string preview ()
    return "yearly " + summary() + " " + super::preview()
end function
