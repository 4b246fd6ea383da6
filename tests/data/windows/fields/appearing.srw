global type appearing from noting
    title = "Appearing"
    windowtype = windowmain
end type
