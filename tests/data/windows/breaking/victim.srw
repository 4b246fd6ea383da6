global type victim from window
    title = "Victim"
    width = 1800, height = 900
    windowtype = windowresponse
    string its_event, its_way
    userobject later
end type

// In the event that it was opened for, once.
public subroutine now (string what, dragobject control)
    if what <> its_event then return
    its_event = ""
    if its_way = "window" then
        destroy this
    elseif its_way = "control" then
        destroy control
    else
        closeuserobject(control)
    end if
end subroutine

event open
    long top
    string wish
    wish = message.stringparm
    top = plants.insertitemlast(0, "Trees", 0)
    plants.insertitemlast(top, "Oak", 0)
    plants.insertitemlast(top, "Elm", 0)
    plants.insertitemlast(0, "Herbs", 0)
    its_event = Left(wish, Pos(wish, "/") - 1)
    its_way = Mid(wish, Pos(wish, "/") + 1)
end event

// What a program does with its controls, one thing after the other.
public subroutine work (long number)
    if number >= 8 then
        if not IsValid(book) then return
    elseif not IsValid(plants) then
        return
    end if
    case number
        when 1
            plants.selectitem(2)
        when 2
            plants.collapseitem(1)
        when 3
            plants.expandall(1)
        when 4
            plants.sortall(0, userdefinedsort)
        when 5
            plants.insertitemsort(1, "Yew", 0)
        when 6
            plants.editlabel(1)
        when 7
            plants.deleteitem(0)
        when 8
            book.selecttab(2)
        when 9
            book.opentab(later, 1)
        when 10
            book.movetab(1, 3)
        when 11
            if IsValid(book.one) then book.closetab(book.one)
        when 12
            book.selectedtab = 1
    end case
end subroutine

type plants from treeview within victim
    width = 700, height = 500
    editlabels = true, deleteitems = true
    sorttype = userdefinedsort
end type

event clicked
    now("tree clicked", this)
end event
event selchanging
    now("selchanging", this)
end event
event selchanged
    now("selchanged", this)
end event
event itempopulate
    now("itempopulate", this)
end event
event itemexpanding
    now("itemexpanding", this)
end event
event itemexpanded
    now("itemexpanded", this)
end event
event itemcollapsing
    now("itemcollapsing", this)
end event
event itemcollapsed
    now("itemcollapsed", this)
end event
event deleteitem
    now("deleteitem", this)
end event
event sort
    now("sort", this)
    return 1
end event
event beginlabeledit
    now("beginlabeledit", this)
end event
event endlabeledit
    now("endlabeledit", this)
end event
event keydown
    now("treekey", this)
end event
event losefocus
    now("tree left", this)
end event

type book from tab within victim
    x = 800, width = 700, height = 500
    createondemand = true
end type

event selchanging
    now("page changing", this)
end event
event selchanged
    now("page changed", this)
end event
event clicked
    now("tab clicked", this)
end event
event keydown
    now("tab key", this)
end event

type one from userobject within book
    text = "One"
end type

event destructor
    now("page gone", this)
end event

type ok from commandbutton within one
    text = "OK"
end type

event clicked
    now("page clicked", one)
end event

type two from userobject within book
    text = "Two"
end type

event constructor
    now("page made", this)
end event

type start from commandbutton within victim
    y = 600
    text = "Work"
end type

event clicked
    long i
    for i = 1 to 12
        parent.post work(i)
    end for
end event
