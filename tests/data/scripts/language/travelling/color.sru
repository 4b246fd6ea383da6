global type color from enumeration
    red, blue
end type
