// Orders and their lines, entered by hand.
global type orderdesk from application
end type

event open
    @CONNECTION@
    connect;
    desk it
    Open(it)
end event
