global type placed from form
    title = "Placed"
    x = 500
end type
