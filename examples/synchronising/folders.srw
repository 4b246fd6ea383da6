global type folders from window
    title = "Bring up to date"
    width = 2000, height = 900
    copier it
    boolean stopped
end type

event open
    shown = this
    it = create copier
end event

event size
    source.width = newwidth - 540
    target.width = newwidth - 540
    progress.width = newwidth - 120
    state.width = newwidth - 120
end event

event closequery
    it.cancel()
end event

type fromlabel from statictext within folders
    x = 60, y = 60, width = 400
    text = "&From"
end type

type source from singlelineedit within folders
    x = 480, y = 48, width = 1400
end type

type tolabel from statictext within folders
    x = 60, y = 180, width = 400
    text = "&To"
end type

type target from singlelineedit within folders
    x = 480, y = 168, width = 1400
end type

type progress from hprogressbar within folders
    x = 60, y = 320, width = 1820, height = 72
end type

type start from commandbutton within folders
    x = 60, y = 460, width = 500
    text = "&Start", default = true
end type

event clicked
    int result
    enabled = false
    state.text = ""
    progress.position = 0
    stopped = false
    result = it.sync('"' + source.text + '" "' + target.text + '"')
    if not IsValid(shown) then return              // closed meanwhile
    if result = 1 then
        state.text = "Up to date"
    elseif stopped then
        state.text = "Stopped"
    else
        state.text = it.errortext
    end if
    enabled = true
end event

type stop from commandbutton within folders
    x = 620, y = 460, width = 500
    text = "Stop", cancel = true
end type

event clicked
    stopped = it.cancel() = 1
end event

type state from statictext within folders
    x = 60, y = 620, width = 1820
end type
