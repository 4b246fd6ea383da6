global type form from window
    title = "Shapes"
    width = 2400, height = 1600
    vscrollbar = true
end type

type change from commandbutton within form
    text = "Change"
end type

event clicked
    int what = Rand(4), across = Rand(1800), down = Rand(1200)
    long colour = Rand(16777215)
    rounded.visible = Rand(5) > 1
    case Rand(7)
        when 1
            box.move(across, down)
        when 2
            if IsValid(circle) then circle.resize(across, down)
        when 3
            stroke.beginx = across
            stroke.endy = down
        when 4
            stroke.linethickness = 4 * what
            box.linethickness = 8 * what
        when 5
            box.fillcolor = colour
            stroke.linecolor = colour
        when 6
            rounded.fillpattern = what
            rounded.cornerwidth = across / 4
        else
            if IsValid(circle) and Rand(10) = 1 then destroy circle
            box.visible = not box.visible
    end case
end event

type box from rectangle within form
    x = 200, y = 200
    fillcolor = 65535
end type

type circle from oval within form
    x = 500, y = 300, height = 500
end type

type stroke from line within form
    beginx = 300, beginy = 900, endx = 1500, endy = 200
end type

type rounded from roundrectangle within form
    x = 900, y = 500, width = 700, height = 300
end type
