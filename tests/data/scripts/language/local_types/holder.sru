type point from structure
    long x, y
end type

type mood from enumeration
    calm, angry
end type

type helper from nonvisualobject
    long number = 3
    point corner
end type

public function long doubled ()
    return 2 * number
end function

// Descendants know another one of that name.
type scale from nonvisualobject
    long most = 1
end type

global type holder from nonvisualobject
    point origin, path[]
    helper help
    bystander witness
    mood feeling = angry
end type

public function helper hire ()
    return create helper
end function

public subroutine furnish ()
    part = create part
    help = create helper
end subroutine

public function holder`mood calmed (ref mood it)
    it = calm
    return it
end function

public function long sum (point it)
    return it.x + it.y
end function

public subroutine mirror (ref point it)
    it.x = -it.x
end subroutine

type part from nonvisualobject within holder
    string label = "part"
end type
