global type docking from overlapping
    windowtype = windowdocking
end type
