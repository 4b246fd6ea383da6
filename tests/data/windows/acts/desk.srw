global type desk from window
    title = "Desk"
    width = 3400, height = 2600
    windowtype = windowmdihelp
    menuname = "m_desk"
    form sheet
end type

event open
    OpenSheet(sheet, this)
end event

event activate
    if IsValid(sheet) then sheet.tell("desk activated")
end event

event size
    if IsValid(sheet) then sheet.tell("desk sized")
end event

event closequery
    sheet.tell("desk closed")
    return 1
end event
