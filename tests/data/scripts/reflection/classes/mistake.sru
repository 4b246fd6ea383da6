global type mistake from runtimeerror
end type
