global type color from enumeration
    red, green, blue
end type
