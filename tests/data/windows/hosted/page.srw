global type page from window
    windowtype = windowchild
    title = "Page"
    width = 900, height = 600
end type

event open
    title = "Page opened"
end event
