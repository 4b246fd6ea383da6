global type form from window
    title = "Dials"
    width = 1800, height = 1100
    dial added, broken
end type

event open
    added = create dial
    broken = create dial
    added.text = "Added"
    added.width = 700
    added.height = 240
    broken.text = "broken"
    log.text = "opened " + String(openuserobject(added, 900, 100)) + String(openuserobject(broken, 900, 500))
end event

event timer
    Close(this)
end event

type volume from dial within form
    x = 100, y = 100, width = 700, height = 240
    text = "Volume"
end type

event turned
    log.text = "at " + String(position())
end event

type fleeting from dial within form
    x = 100, y = 400, width = 700, height = 240
    text = "Fleeting"
end type

event turned
    log.text = "gone"
    destroy this
end event

type log from commandbutton within form
    x = 100, y = 700, width = 700
end type

event clicked
    volume.crash_next(15)
end event

type other from commandbutton within form
    x = 900, y = 700, width = 700
    text = "&+ more"
end type
