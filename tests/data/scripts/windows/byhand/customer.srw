global type customer from window
    title = "Customer"
    width = 1900, height = 900
    menuname = "m_customer"
    long saved
    decimal{2} rate = 0.5
    protected long marks[3]
    timing clock
end type

public function long save (string who)
    saved++
    title = who
    return saved
end function

private subroutine forget ()
    saved = 0
end subroutine

type name from singlelineedit within customer
    x = 300, y = 32
end type

type save_button from commandbutton within customer
    int x = 300                              // with its type, as any field
    y = 160
    text = "&Save"
    default = true
end type

event clicked
    save(name.text)                          // a function and a part of the window
    if name.text = "nobody" then forget()
    if name.text = "gone" then Close(parent)
end event

type under from line within customer
    beginy = 240, endy = 240
end type

type address from userobject within customer
    y = 280
end type

type town from dropdownlistbox within address
    item = {"Bern", "Graz", "Ulm"}
    text = "Graz"
end type

public function long count ()
    return save("counted") + UpperBound(item)    // of the window around the user object
end function

type rows from transaction within customer
end type
