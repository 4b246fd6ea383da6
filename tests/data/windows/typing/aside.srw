global type aside from window
    title = "Aside"
    width = 600, height = 300
end type
