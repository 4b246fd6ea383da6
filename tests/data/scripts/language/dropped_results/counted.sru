global type counted from nonvisualobject
end type

shared long ended

on counted.destroy
    ended++
end on

public function long ended_ones ()
    return ended
end function
