global type problem from exception
end type
