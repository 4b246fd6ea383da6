global type shop from application
end type
