type address from structure
    string street, city
end type

global type account from nonvisualobject
    string owner = "Ada"
    decimal{2} balance
    address home
end type

public function string told (long times)
    return Fill(owner, Len(owner) * times)
end function
