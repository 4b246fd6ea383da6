// Run by hosts: as a whole, a window of it alone, a sheet put into its frame, and beside another program.
global type hosted from application
end type

global page page  // for a run of the window alone

event open
    if commandline = "" then
        desk main
        Open(main)
    else
        helper beside
        Open(beside)
    end if
end event

event close
    message.longparm = 3
end event
