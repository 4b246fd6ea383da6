global type desk from window
    title = "Desk"
    width = 3000, height = 2000
    windowtype = windowmdi
    note first, news
end type

event open
    OpenSheet(first, this)
end event

event size
    sheets.move(0, 300)
    sheets.resize(workspacewidth(), workspaceheight() - 300)
end event

type order from singlelineedit within desk
    x = 40, y = 40, width = 800, height = 90
end type

event change
    case text
        when "comes"
            OpenSheet(news, parent)
        when "goes"
            Close(news)
    end case
end event

type search from singlelineedit within desk
    x = 900, y = 40, width = 800, height = 90
end type

type sheets from mdiclient within desk
end type
