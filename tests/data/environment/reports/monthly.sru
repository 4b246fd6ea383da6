global type monthly from sheet
end type

public function string preview ()
    return "monthly " + super::preview()
end function
