global type invalid from runtimeerror
    string field
end type
