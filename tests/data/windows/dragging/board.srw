// Writes down what is told of dragging.
global type board from window
    title = "Board"
    width = 2400, height = 1400
    string log
end type

public subroutine note (string what, dragobject source)
    if IsNull(source) or source <> DraggedObject() then what += "?"
    log += what + " "
    state.text = log
end subroutine

event dragenter
    note("board+", source)
end event

event dragleave
    note("board-", source)
end event

event dragdrop
    note("board!", source)
end event

type card from statictext within board
    x = 100, y = 100, width = 500, height = 100
    text = "Card"
    dragauto = true
end type

event dragenter
    note("card+", source)
end event

event dragleave
    note("card-", source)
end event

type box from commandbutton within board
    x = 900, y = 100, width = 500, height = 100
    text = "Box"
end type

event dragenter
    note("box+", source)
end event

event dragleave
    note("box-", source)
end event

event dragdrop
    note("box!", source)
    if IsValid(card) then source.x = x
end event

event clicked
    note("clicked", card)
end event

type bin from listbox within board
    x = 900, y = 400, width = 500, height = 300
    item = {"One", "Two"}
end type

event dragdrop
    note("bin!" + String(index), source)
    destroy source
end event

type state from statictext within board
    x = 100, y = 900, width = 2200, height = 200
    text = "Told"
end type

type begin from commandbutton within board
    x = 100, y = 400, width = 500, height = 100
    text = "Begin"
end type

event clicked
    card.Drag(dragbegin)
end event
