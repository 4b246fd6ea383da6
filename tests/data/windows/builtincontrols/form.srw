global type form from window
    title = "Built in"
    width = 2900, height = 1000
    blob stored
end type

event open
    document.object.Source = "@FILE@"
    signature.object.InkColor = 255
    signature.object.InkWidth = 200
    told.text = String(paper.InsertClass("Orvant.XPSDocument")) + " " + paper.classlongname
end event

type document from olecustomcontrol within form
    x = 40, y = 200, width = 1200, height = 500
    entryname = "Orvant.XPSDocument"
end type

type signature from olecustomcontrol within form
    x = 1300, y = 200, width = 1200, height = 500
    entryname = "Orvant.InkPicture"
end type

event propertychanged
    told.text = name + " " + String(Len(String(object.Ink)) > 0)
end event

event propertyrequestedit
    if stay.checked then refuse = true
end event

event gesture (long kind, ref boolean cancel)
    told.text = "tap " + String(kind)
    if kind = 2 then Close(parent)
end event

event stroke (ref boolean cancel)
    cancel = object.EditingMode = 0 and object.CollectionMode = 2
end event

event selectionchanged ()
    told.text = "selected"
end event

type turn from commandbutton within form
    x = 40, y = 40, width = 400, height = 100
    text = "Turn"
end type

event clicked
    document.object.Page = 2
    stored = signature.objectdata
    signature.object.Ink = ""
    signature.objectdata = stored
end event

type missing from commandbutton within form
    x = 500, y = 40, width = 400, height = 100
    text = "Missing"
end type

event clicked
    try
        document.object.Source = "/missing.xps"
        told.text = "shown"
    catch (runtimeerror failure)
        told.text = "failed"
    end try
end event

type stay from checkbox within form
    x = 1000, y = 40, width = 300, height = 100
    text = "Stay"
end type

type paper from olecontrol within form
    x = 40, y = 740, width = 1200, height = 200
end type

type told from statictext within form
    x = 1400, y = 40, width = 1000, height = 100
end type

type taps from commandbutton within form
    x = 2540, y = 40, width = 300, height = 100
    text = "Taps"
end type

event clicked
    signature.object.CollectionMode = 2
end event

type choose from commandbutton within form
    x = 2540, y = 200, width = 300, height = 100
    text = "Choose"
end type

event clicked
    signature.object.EditingMode = 2
end event

type draws from commandbutton within form
    x = 2540, y = 360, width = 300, height = 100
    text = "Draw"
end type

event clicked
    signature.object.EditingMode = 0
    signature.object.CollectionMode = 0
end event
