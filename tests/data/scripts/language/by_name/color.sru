global type color from enumeration
    red, green
end type
