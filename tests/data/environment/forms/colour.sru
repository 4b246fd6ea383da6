global type colour from enumeration
    red, green, blue
end type
