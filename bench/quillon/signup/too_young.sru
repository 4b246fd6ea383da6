global type too_young from invalid
    int years
end type
