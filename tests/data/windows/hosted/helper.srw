global type helper from window
    title = "Helper"
    width = 900, height = 600
end type
