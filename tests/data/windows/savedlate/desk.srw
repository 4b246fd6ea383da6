global type desk from window
    title = "Desk"
    x = 2800, width = 600, height = 600
end type
