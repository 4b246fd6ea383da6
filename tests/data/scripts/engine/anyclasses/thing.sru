global type thing from nonvisualobject
    string name = "thing"
end type
