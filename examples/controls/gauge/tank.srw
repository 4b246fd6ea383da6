global type tank from window
    title = "Tank"
    width = 1400, height = 500
end type

event open
    level.object.Maximum = 400
    level.object.Value = 150
end event

type level from olecustomcontrol within tank
    x = 40, y = 40, width = 1200, height = 120
    entryname = "Orvant.Gauge"
end type

event changed (long litres)
    note.text = String(litres) + " litres"
end event

// A click chooses whole tens.
event clicking (ref long litres)
    litres = Int(litres / 10) * 10
end event

type note from statictext within tank
    x = 40, y = 200, width = 1200, height = 80
end type
