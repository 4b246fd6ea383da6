// Shows what a library has that knows its windows.
global type forms from nonvisualobject
end type

public function string inherited ()
    window opened
    AddToLibraryList("orders.ovl")
    try
        opened = create using "order"
        return opened.dynamic shown()
    catch (runtimeerror e)
        return e.text
    end try
end function

public function string made ()
    nonvisualobject user
    AddToLibraryList("orders.ovl")
    try
        user = create using "orders"
        return user.dynamic shown(this)
    catch (runtimeerror e)
        return e.text
    end try
end function

public function frame new_frame ()
    frame made
    made = create frame
    return made
end function
