global type form from window
    title = "Places"
    x = 457, y = 400, width = 2743, height = 1800
    hscrollbar = true, vscrollbar = true
    unitsperline = 40, unitspercolumn = 64
    string wrong
end type

public subroutine is (string what, any got, any wanted)
    if String(got) = String(wanted) then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

public subroutine ranges ()
    is("beyond the range", bar.position, 100)
    bar.maximum = 40
    is("a shorter range", bar.position, 40)
    is("offsetpos", bar.offsetpos(-10), 1)
    is("position", bar.position, 30)
    bar.step = 15
    is("stepit", bar.stepit(), 1)
    is("around the end", bar.position, 5)
    is("setrange", bar.setrange(20, 60), 1)
    is("into the new range", bar.position, 20)
    is("its attributes", String(bar.minimum) + "-" + String(bar.maximum), "20-60")
    is("setselectionrange", track.setselectionrange(10, 30), 1)
    track.position = -5
    is("before the range", track.position, 0)
    scroll.position = 500
    is("beyond the range", scroll.position, 50)
    is("the usual height", scroll.height, 64)
    is("no clips", clip.playanimation(0, -1, 1), -1)
    is("no clips", clip.stopanimation(), -1)
end subroutine

public subroutine places ()
    int at = shape.x
    is("move", button.move(914, 400), 1)
    is("x", button.x, 914)
    is("resize", button.resize(457, 100), 1)
    is("height", button.height, 100)
    is("move a shape", shape.move(at + 457, 800), 1)
    is("its place", shape.x, at + 457)
    is("resize a line", stroke.resize(1000, 900), 1)
    is("its end", stroke.endx, 1000)
    is("hide", button.hide(), 1)
    is("hidden", button.visible, false)
    is("show", button.show(), 1)
    is("shown", button.visible, true)
    is("hide a shape", shape.hide(), 1)
    is("hidden", shape.visible, false)
    shape.show()
    is("setfocus", button.setfocus(), 1)
    is("getfocus", GetFocus() = button, true)
    is("setposition", button.setposition(positiontop), 1)
    is("behind", button.setposition(positionbehind, track), 1)
    is("behind nothing", button.setposition(positionbehind), -1)
    is("above all", button.setposition(positiontopmost), -1)
    is("parentwindow", button.parentwindow() = this, true)
    is("handle", Handle(button) = button.handle, true)
    is("workspacewidth", this.workspacewidth() < this.width, true)
    is("setredraw", button.setredraw(false), 1)
    is("setredraw", button.setredraw(true), 1)
end subroutine

event open
    ranges()
    places()
    found.text = "Wrong:" + wrong
end event

type found from commandbutton within form
    x = 30, y = 1200, width = 2300
end type

type bar from hprogressbar within form
    x = 30, y = 30
    position = 2000
end type

type track from htrackbar within form
    x = 30, y = 140
end type

event thumbtrack
    found.text = "Track " + String(this.position)
end event

event bottom
    found.text = "End " + String(this.position)
end event

type scroll from hscrollbar within form
    x = 30, y = 300, height = 200
    maximum = 50
end type

event linedown
    this.position = this.position - 7
    found.text = "Line " + String(this.position)
end event

event thumbposition
    found.text = "Thumb " + String(scrollpos) + " " + String(this.position)
end event

type clip from animation within form
    x = 1600, y = 30
    tiptext = "A clip"
end type

type button from commandbutton within form
    x = 1600, y = 600
    text = "Moved"
end type

type shape from oval within form
    x = 457, y = 500
    fillcolor = 255
end type

type stroke from line within form
    beginx = 30, beginy = 600, endx = 457, endy = 700
end type
