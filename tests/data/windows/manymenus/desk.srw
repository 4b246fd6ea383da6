// Opens each sheet before it closes the last one. After four rounds the numbers of menu items have run out
// once.
global type desk from window
    title = "Desk"
    width = 3000, height = 1600
    windowtype = windowmdi
    listed last
    long sheets
end type

event open
    this.event more()
end event

event more ()
    long count
    for count = 1 to 250
        listed next
        OpenSheet(next, this)
        if IsValid(last) then Close(last)
        last = next
        SetNull(next)
        sheets++
    end for
    title = String(sheets)
end event
