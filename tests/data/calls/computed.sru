// Values that routines give, for native code.
global type computed from nonvisualobject
end type

shared long counter = 3

public function long total ()
    counter ++
    return counter
end function

public function alignment side ()
    return right
end function
