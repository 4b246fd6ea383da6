// Variables of the system's enumerations.
global type system_enumerations from nonvisualobject
    filemode usual = filestream
end type

private function filemode other (filemode mode)
    if mode = fileline then return filetext
    return fileline
end function

public subroutine test_items_fit_variables ()
    filemode mode = filetext, modes[] = {fileline, filestream}
    any held = mode
    other(other(mode)) = mode       // => true
    modes[2] = usual                // => true
    held = filetext                 // => true
end subroutine
