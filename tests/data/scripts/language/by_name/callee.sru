global type callee from nonvisualobject
end type

public subroutine swap (ref long a, ref long b)
    long kept = a
    a = b
    b = kept
end subroutine

public function string spoil (string text, double number, long list[])
    text += "!"
    list[1] = 0
    return text + String(number)
end function

public function boolean is_green (color it)
    return it = color.green
end function

public function long length (readonly string text)
    return Len(text)
end function
