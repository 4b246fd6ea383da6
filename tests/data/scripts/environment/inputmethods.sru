// Input methods are the desktop's: programs can ask, and change nothing.
global type inputmethods from nonvisualobject
end type

public subroutine test_fixed_answers ()
    string nothing = null
    IMEGetMode()                         // => integer -1
    IMESetMode(1)                        // => integer -1
    IMEGetCompositionText() = ""         // => true
    SetIMEModeProp(nothing, 2)           // => integer 0
    GetIMEModeProp()                     // => integer -1
end subroutine
