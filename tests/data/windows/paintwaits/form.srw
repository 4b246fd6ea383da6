global type form from window
    title = "Painted"
    width = 2000, height = 1200
end type

event open
    rows.InsertRow(0)
    PostEvent(this, "work")
end event

event work ()
    helper busy, here = create helper
    SharedObjectGet("busy", busy)
    Yield()                                 // paints the new window, so that nothing is left to paint before the last call
    busy.post report(here, board, way)
    while board.painter = ""                // until it is at work
    end while
    rows.SetItem(1, "number", 5)
    rows.width = 1100
    label.text = "Changed"
    if Pos(busy.refused, "waits for this one") > 0 then message.longparm = 7
    Close(this)
end event

type rows from gridlet within form
    width = 1000, height = 600
    gridletname = "numbers"
end type

type label from statictext within form
    y = 800, width = 1000, height = 100
    text = "New"
    event painted ovm_paint
end type

event painted
    ask_while_painting(0)
end event
