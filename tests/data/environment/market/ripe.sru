global type ripe from enumeration
    green, red
end type
