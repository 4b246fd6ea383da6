global type form from window
    title = "Torn"
    width = 2600, height = 1400
end type

type level from olecustomcontrol within form
    x = 40, y = 40, width = 1200, height = 1000
    entryname = "Orvant.Gauge"
end type

event @EVENT@
    Close(parent)
end event
