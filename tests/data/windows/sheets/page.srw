global type page from window
    title = "Page"
    width = 1500, height = 900
    menuname = "m_page"
    boolean is_full
    desk outer
end type

event open
    outer = message.kernobjectparm
    outer.pages++
    title = "Page " + String(outer.pages)
end event

event activate
    if IsValid(outer) then outer.note("+" + title)
end event

event deactivate
    if IsValid(outer) then outer.note("-" + title)
end event

event closequery
    if is_full then return 1
end event

type field from singlelineedit within page
    x = 50, y = 50
end type

type full from checkbox within page
    x = 50, y = 250
    text = "&Full"
end type

event clicked
    is_full = checked
    outer.SetMicroHelp("Full up")
end event
