global type overdrawn from nonvisualobject
    decimal{2} missing
end type
