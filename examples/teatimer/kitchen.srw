// Press a button to start; it counts down and tells when the tea is ready.
global type kitchen from window
    title = "Tea"
    width = 1260, height = 500
    resizable = false, maximizebox = false
    long seconds_left
    string tea
end type

public subroutine brew (string kind, long minutes)
    tea = kind
    seconds_left = minutes * 60
    stop.enabled = true
    Timer(1)
    show_time()
end subroutine

public subroutine show_time ()
    title = tea + " " + String(Int(seconds_left / 60)) + ":" + Right("0" + String(Mod(seconds_left, 60)), 2)
end subroutine

event timer
    seconds_left --
    show_time()
    if seconds_left > 0 then return
    Timer(0)
    stop.enabled = false
    title = tea + " is ready"
    Beep(3)
end event

// Tea is not forgotten by accident: the first time, the window stays.
event closequery
    if seconds_left <= 0 then return
    seconds_left = 0
    Timer(0)
    title = "Stopped. Close again to leave"
    return 1
end event

type green from commandbutton within kitchen
    x = 60, y = 60, width = 540, height = 120
    text = "&Green, 2 minutes"
end type

event clicked
    brew("Green tea", 2)
end event

type black from commandbutton within kitchen
    x = 640, y = 60, width = 540, height = 120
    text = "&Black, 4 minutes"
end type

event clicked
    brew("Black tea", 4)
end event

type stop from commandbutton within kitchen
    x = 60, y = 240, width = 1120, height = 120
    text = "&Stop"
    enabled = false
    cancel = true
end type

event clicked
    Timer(0)
    seconds_left = 0
    enabled = false
    title = "Tea"
end event
