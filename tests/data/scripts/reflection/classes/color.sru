global type color from enumeration
    red, green
    blue = 10
end type
