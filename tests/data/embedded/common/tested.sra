global type tested from application
end type
