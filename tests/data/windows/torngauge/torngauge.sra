// A form that closes in one of the events of its control.
global type torngauge from application
end type

event open
    form it
    Open(it)
end event
