// Calls that run when the caller's variables are gone: see tests/scripts/calls.cpp.
global type posted from nonvisualobject
end type

public subroutine post_calls ()
    receiver it = create receiver
    string text = "text", texts[] = {"first"}, none[] = {"gone"}
    decimal price = 1.50
    double unknown = null
    none = null
    it.post take("literal", texts, price, unknown)
    it.post borrow(text, texts, none)
    it.dynamic post take(text, texts, 2, 0.5)
    text = "changed"
    texts[1] = "changed"
end subroutine

public function string what_happened ()
    return so_far
end function
