// Asks the player once a second what it does. Its members are those of the player itself, as
// `busctl --user introspect org.mpris.MediaPlayer2.mpv /org/mpris/MediaPlayer2` lists them.
global type remote from window
    title = "Player"
    width = 1400, height = 480
    resizable = false, maximizebox = false
    private oleobject playing
end type

event open
    playing = create oleobject
    show_state()
    Timer(1)
end event

event timer
    show_state()
end event

// All players are on the bus under names that begin alike.
public function boolean is_found ()
    constant string beginning = "org.mpris.MediaPlayer2."
    oleobject bus
    string names[]
    int i
    if playing.isalive() then return true
    bus = create oleobject
    if bus.newobject("org.freedesktop.DBus") <> 0 then return false
    names = bus.listnames()
    for i = 1 to UpperBound(names)
        if Left(names[i], Len(beginning)) <> beginning then continue
        if playing.openobject("", names[i]) = 0 then return true
    end for
    return false
end function

public subroutine show_state ()
    boolean found
    found = is_found()
    back.enabled = found
    toggle.enabled = found
    ahead.enabled = found
    song.text = "Nothing plays"
    if not found then return
    song.text = song_title()
    toggle.text = "&Play"
    if playing.playbackstatus = "Playing" then toggle.text = "&Pause"
end subroutine

public function string song_title ()
    any name
    name = playing.metadata.item("xesam:title")
    if IsNull(name) then return "Without a title"
    return name
end function

type song from statictext within remote
    x = 60, y = 60, width = 1260, height = 80
end type

type back from commandbutton within remote
    x = 60, y = 200, width = 380, height = 120
    text = "&Back 10 s"
end type

event clicked
    playing.seek(-10000000)                    // in millionths of a second
end event

type toggle from commandbutton within remote
    x = 500, y = 200, width = 380, height = 120
    text = "&Play"
end type

event clicked
    playing.playpause()
    show_state()
end event

type ahead from commandbutton within remote
    x = 940, y = 200, width = 380, height = 120
    text = "&Ahead 10 s"
end type

event clicked
    playing.seek(10000000)
end event
