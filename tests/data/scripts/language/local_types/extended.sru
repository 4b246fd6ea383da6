global type extended from heir
end type

public subroutine add ()
    added = create added
end subroutine

type part from heir`part within extended
    string label = "extended"
    long shown
end type

public function string shout ()
    return Upper(label)
end function

type added from nonvisualobject within extended
    string label = "added"
end type
