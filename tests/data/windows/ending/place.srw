global type place from window
    title = "Place"
    width = 1800, height = 900
end type

event open
    title = String(Rand(30000))              // a restart begins anew in this, too
end event

event closequery
    MessageBox("Never", "asked")
end event

event close
    MessageBox("Never", "told")
end event

type ask from commandbutton within place
    x = 100, y = 100
    text = "Ask"
end type

event clicked
    text = String(MessageBox("Orders", 2.5, iconexclamation, buttonsabortretryignore, 2))
    text += String(MessageBox("Orders", "Second", iconnone, buttonsretrycancel))
end event

type wait from commandbutton within place
    x = 100, y = 300
    text = "Wait"
end type

event clicked
    inner it
    Open(it)
    MessageBox("Never", "behind")
end event
