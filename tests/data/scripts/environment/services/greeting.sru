global type greeting from service
end type
