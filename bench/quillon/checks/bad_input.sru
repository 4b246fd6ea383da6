global type bad_input from runtimeerror
end type
