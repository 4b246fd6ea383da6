// Its proxies never run these scripts: see tests/scripts/extensionproxy.cpp.
global type worker from nonvisualobject
    string name = "worker"
    part parts[2]
end type

type prototypes
    function string renamed () library "none" alias "Other Name"
end prototypes

public function string describe (long number, string text, any other)
    return "local"
end function

public function string change (ref long number)
    return "local"
end function

public function string fail ()
    return "local"
end function

public function string crash ()
    return "local"
end function

public function string vanish ()
    return "local"
end function
