// What a host makes for itself.
global type visitor from nonvisualobject
end type

public function string greet (string name)
    return "Grüß dich, " + name
end function
