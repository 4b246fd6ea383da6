global type restarter from timing
end type

shared long made = 0

on restarter.create
    call super::create
    made++
    MessageBox("made", made)
end on

event timer
    Restart()
    MessageBox("never", "")
end event

on restarter.destroy
    MessageBox("gone", "")
    call super::destroy
end on
