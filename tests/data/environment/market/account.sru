global type account from nonvisualobject
    string owner = "Ada"
    address home
end type

type address from structure
    string street, city
end type

public function string told (long times)
    return Fill(owner, Len(owner) * times)
end function
