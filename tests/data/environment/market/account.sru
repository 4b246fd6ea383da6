type address from structure
    string street, city
end type

type mood from enumeration
    calm, angry
end type

type size from enumeration
    small
    huge = 10
end type

global type account from nonvisualobject
    string owner = "Ada"
    decimal{2} balance
    address home
    long pieces[3] = {7, 8, 9}
    address places[]
    constant long most = 9
end type

public function string told (long times)
    return Fill(owner, Len(owner) * times)
end function

public function boolean feels (mood it)
    return it = mood.angry
end function

public function boolean weighs (size it)
    return it = size.huge
end function

public function long corner (long grid[2, 2])
    return grid[2, 1]
end function

public function decimal{2} paid (decimal{2} sum)
    return sum
end function
