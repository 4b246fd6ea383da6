// Its command line says what a script takes away, and when: "choosing/window".
global type brittle from application
end type

global string task

event open
    victim it
    task = commandline
    Open(it)
end event
