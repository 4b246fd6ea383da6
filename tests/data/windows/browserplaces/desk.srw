global type desk from window
    title = "Desk", hscrollbar = true, vscrollbar = true
    width = 2400, height = 2000
end type

event open
    pages.one.page.Navigate(message.stringparm + "/filled/yellow/red")
    aside.Navigate(message.stringparm + "/filled/lime/blue")
end event

event size
    pages.one.page.width = newwidth - 1200
end event

type pages from tab within desk
    x = 20, y = 20, width = 1400, height = 1000
end type

type one from userobject within pages
    text = "Page"
end type

type page from webbrowser within one
    x = 20, y = 20, width = 1000, height = 700
end type

type two from userobject within pages
    text = "Other"
end type

type aside from webbrowser within desk
    x = 1500, y = 20, width = 400, height = 400
end type
