global type paint from enumeration
    white, black, red
    special = 10
end type
