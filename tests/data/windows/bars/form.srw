global type form from window
    title = "Bars"
    width = 2743, height = 1600
    string wrong, told
end type

public subroutine is (string what, any got, any wanted)
    if String(got) = String(wanted) then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

public subroutine panes ()
    is("one pane", bar.getpanewidth(2), -1)
    is("a second one", bar.insertpane(2, 200), 1)
    is("before it", bar.insertpane(2, 60), 1)
    is("too far", bar.insertpane(5, 60), -1)
    is("panecount", bar.panecount, 3)
    is("its width", bar.getpanewidth(2), 60)
    is("setpanewidth", bar.setpanewidth(2, 100), 1)
    is("its width", bar.getpanewidth(2), 100)
    is("setpanebackcolor", bar.setpanebackcolor(2, 13434828), 1)
    is("getpanebackcolor", bar.getpanebackcolor(2), 13434828)
    is("setpanetextcolor", bar.setpanetextcolor(1, 128), 1)
    is("getpanetextcolor", bar.getpanetextcolor(1), 128)
    is("deletepane", bar.deletepane(4), -1)
    is("no text of its own", bar.setpanetext(2, "x"), -1)
    bar.panecount = 4
    is("deletepane", bar.deletepane(4), 1)
    is("panecount", bar.panecount, 3)
    Send(bar.handle, 12, 0, "12 orders")
end subroutine

public subroutine areas ()
    dragobject first, second
    page third
    is("adduserobject", desk.adduserobject(first, "page", 100, 100), 1)
    is("its place", first.x, 100)
    is("again", desk.adduserobject(first), -1)
    is("the next", desk.adduserobject(second, "page", 300, 160), 1)
    is("one of the window", openuserobject(third, 1600, 100), 1)
    is("is none of it", desk.deleteuserobject(third), -1)
    is("deleteuserobject", desk.deleteuserobject(first), 1)
    is("it has gone", IsValid(first), false)
end subroutine

event open
    panes()
    areas()
    is("no clip yet", film.playanimation(0, -1, 1), -1)
    film.filename = "packed.avi"
    is("its own size", film.width, 73)
    is("beyond its end", film.seekanimation(4), -1)
    is("seekanimation", film.seekanimation(3), 1)
    is("playanimation", film.playanimation(1, 2, 2), 1)
    found.text = "Wrong:" + wrong
end event

event size
    progress.y = bar.y + 12
    progress.x = this.workspacewidth() - progress.width - 100
end event

type progress from hprogressbar within form
    width = 800, height = 60
    position = 40
end type

type found from commandbutton within form
    y = 1000, width = 2500
end type

event clicked
    bar.visible = not bar.visible
    bar.height = 160
end event

type film from animation within form
    x = 100, y = 800
end type

event animatestart
    told = told + "start "
end event

event animatestop
    told = told + "stop "
    found.text = told
end event

type desk from dynamictab within form
    x = 100, y = 60, width = 1300, height = 600
end type

type bar from statusbar within form
end type
