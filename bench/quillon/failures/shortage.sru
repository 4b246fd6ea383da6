global type shortage from runtimeerror
    long missing
end type
