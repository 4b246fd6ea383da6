global type desk from window
    title = "Desk", vscrollbar = true
    width = 2400, height = 2000
end type

event open
    pages.one.page.Navigate(message.stringparm + "/filled/yellow/red")
    aside.Navigate(message.stringparm + "/filled/lime/blue")
end event

event size
    pages.width = newwidth - 100
    pages.one.page.width = newwidth - 200
end event

subroutine call_it (string name)
    title = name
end subroutine

type pages from tab within desk
    x = 20, y = 20, width = 1400, height = 800
end type

type one from userobject within pages
    text = "Page"
end type

type page from webbrowser within one
    x = 20, y = 20, width = 1000, height = 600
end type

event titlechanged
    call_it(title)
end event

type two from userobject within pages
    text = "Other"
end type

type lid from commandbutton within desk
    x = 150, y = 950, width = 300, height = 120, text = "Change"
end type

event clicked
    pages.one.page.Navigate("javascript:document.body.style.background = 'aqua'")
    aside.Navigate("javascript:document.body.style.background = 'aqua'")
end event

type aside from webbrowser within desk
    x = 20, y = 860, width = 600, height = 400
end type

event titlechanged
    call_it(title)
end event
