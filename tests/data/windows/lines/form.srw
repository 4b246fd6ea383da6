global type form from window
    title = "Lines"
    width = 1400, height = 900
end type

event open
    text.PasteRTF("{\rtf1 first\par second\par\par fourth}")
end event

type text from richtextedit within form
    x = 40, y = 40, width = 1200, height = 700
end type
