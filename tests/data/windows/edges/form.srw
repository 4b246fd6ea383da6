global type form from window
    title = "Free"
    width = 5700, height = 3600
end type
