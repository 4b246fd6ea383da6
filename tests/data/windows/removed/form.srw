global type form from window
    title = "Lines"
    width = 2000, height = 1200
    article lines[3]
end type

event open
    long i
    for i = 1 to 3
        OpenUserObject(lines[i], 40, i * 150)
        lines[i].name.text = String(i)
    end for
end event

type first from singlelineedit within form
    x = 40, y = 20, width = 600, height = 90
    text = "first"
end type
