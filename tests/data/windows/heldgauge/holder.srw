global type holder from window
    title = "Held"
    width = 1400, height = 900
end type

event open
    this.title = String(paper.InsertClass("Orvant.Gauge"))
end event

type paper from olecontrol within holder
    x = 40, y = 40, width = 1200, height = 300
end type
