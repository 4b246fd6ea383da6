global type formula_error from runtimeerror
    int place
end type
