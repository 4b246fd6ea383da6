// Each takes a number and gives a text, a number or the window below it, in turn.
global type step from window
    windowtype = windowresponse
    width = 1500, height = 900
    long depth
end type

public function string told ()
    if IsValid(message.kernobjectparm) then return "object"
    if message.stringparm <> "" then return message.stringparm
    return String(message.doubleparm)
end function

public subroutine deeper ()
    string heard = "end"
    if depth < 50 then
        step next
        OpenWithParm(next, depth + 1)
        heard = told()
    end if
    case Mod(depth, 3)
        when 0
            CloseWithReturn(this, "text " + heard)
        when 1
            CloseWithReturn(this, depth)
        else
            CloseWithReturn(this, pages)
    end case
end subroutine

event open
    depth = message.doubleparm
    pages.first.go.text = "Go " + String(depth)
end event

// The answer is given by then, and is not lost with what the error's script does.
event close
    if depth = 1 then depth = 1 / (depth - 1)
end event

type pages from tab within step
    x = 50, y = 50, width = 1300, height = 700
end type

type first from userobject within pages
    text = "First"
end type

type go from commandbutton within first
    x = 50, y = 50, width = 500
end type

event clicked
    deeper()
end event
