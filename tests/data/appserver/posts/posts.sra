global type posts from application
end type
