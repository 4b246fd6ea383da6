global type form from window
    title = "Gauges"
    width = 2600, height = 1400
    blob stored
end type

event open
    level.object.Maximum = 50
    level.object.Value = 5
    long now = level.object.Value
    long sum = fragile.object.Add(3, 4)
    blob kept = level.objectdata
    level.object.Reset()
    long none = level.object.Value
    level.objectdata = kept
    long again = level.object.Value
    told.text = String(now) + " " + String(sum) + " " + String(none) + " " + String(again) + " " + level.classlongname
end event

type first from commandbutton within form
    x = 40, y = 40, width = 400, height = 100
    taborder = 10
    text = "First"
end type

event clicked
    if Len(stored) = 0 then stored = level.objectdata else level.objectdata = stored
    paper.objectdata = stored
end event

type level from olecustomcontrol within form
    x = 40, y = 200, width = 1200, height = 200
    taborder = 20
    entryname = "Orvant.Gauge"
    backcolor = 65535
    textcolor = 255
    default = true
end type

event clicked
    pressed.text = "level"
end event

event changed (long value)
    seen.text = "changed " + String(value)
end event

event clicking (ref long wanted)
    wanted = Int(wanted / 10) * 10
end event

event propertyrequestedit
    if object.Value = 20 and stay.checked then refuse = true
end event

event propertychanged
    noted.text = name
end event

event getfocus
    noted.text = "here"
end event

type fragile from olecustomcontrol within form
    x = 1300, y = 200, width = 1200, height = 200
    taborder = 30
    entryname = "Test.Fragile"
    displayname = "Fragile"
    backcolor = 65535
    alignment = center
    cancel = true
end type

event clicked
    pressed.text = "fragile"
end event

event error
    noted.text = "error"
    action = exceptionignore
end event

event externalexception
    if source <> "Test" then return
    told.text = String(exceptioncode) + " " + String(resultcode) + " " + description
    action = exceptionsubstitutereturnvalue
    result = true
end event

type break from commandbutton within form
    x = 1300, y = 40, width = 400, height = 100
    taborder = 40
    text = "Break"
end type

event clicked
    fragile.object.Narrow()
    fragile.object.Crash()
    fragile.object.Place = 3
    blob kept = fragile.objectdata
    fragile.object.Place = 2
    seen.text = "alive"
end event

type paint from commandbutton within form
    x = 1800, y = 40, width = 400, height = 100
    taborder = 50
    text = "Paint"
end type

event clicked
    boolean quiet = fragile.object.Report("Broken")
    told.text = (
        told.text + " " + String(quiet) + " " + fragile.object.Around(-702) + " " +
        fragile.object.Around(-701) + " " + fragile.object.Around(-708) + " " + fragile.object.Around(-709) +
        fragile.object.Around(-703) + " " + String(fragile.width) + " " + String(fragile.object.Neighbours()))
    fragile.object.Place = 1
end event

type stay from checkbox within form
    x = 500, y = 40, width = 400, height = 100
    taborder = 60
    text = "Stay"
end type

type paper from olecontrol within form
    x = 1300, y = 500, width = 1200, height = 200
    taborder = 70
end type

type told from statictext within form
    x = 40, y = 500, width = 1200, height = 100
end type

type seen from statictext within form
    x = 40, y = 620, width = 1200, height = 100
end type

type noted from statictext within form
    x = 40, y = 740, width = 1200, height = 100
end type

type pressed from statictext within form
    x = 40, y = 860, width = 1200, height = 100
end type

type print from commandbutton within form
    x = 1300, y = 860, width = 400, height = 100
    taborder = 80
    text = "Print"
end type

event clicked
    long job = PrintOpen("Gauge")
    level.Print(job, 0, 0)
    PrintClose(job)
end event
