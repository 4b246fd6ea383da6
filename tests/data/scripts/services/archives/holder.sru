global type holder from nonvisualobject
    blob data
end type
