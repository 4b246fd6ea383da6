// Shows a report of a library that has a sheet of its own.
global type sheets from nonvisualobject
end type

public function string show (string name)
    sheet shown
    AddToLibraryList("reports.ovl")
    try
        shown = create using name
        return shown.preview()
    catch (runtimeerror e)
        return String(e.number) + " " + e.text
    end try
end function

public function string yearly ()
    return show("yearly")
end function

public function string monthly ()
    return show("monthly")
end function

public function string opened ()
    window shown
    AddToLibraryList("reports.ovl")
    try
        Open(shown, "monthly")
        return "opened"
    catch (runtimeerror e)
        return e.text
    end try
end function

public function string read ()
    nonvisualobject reader
    AddToLibraryList("reports.ovl")
    try
        reader = create using "reader"
        return reader.dynamic read()
    catch (runtimeerror e)
        return e.text
    end try
end function
