global type mood from enumeration
    calm, angry
end type
