// The usual scripts for the beginning and the end of an object are left to the library.
global type n_library from nonvisualobject native "library.dll"
end type

on n_library.create     //! create belongs to the library of n_library, and can do nothing else than fire events here
    call super::create
    TriggerEvent(this, "constructor")
    Beep(1)
end on

on n_library.destroy
    TriggerEvent( this, "destructor" )
    call super::destroy
end on
