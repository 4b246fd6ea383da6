global type form from window
    title = "Turned"
    windowtype = windowresponse
    width = 2000, height = 1600
    boolean refuses
end type

public subroutine tell (string what)
    told.text += what + " "
end subroutine

type order from singlelineedit within form
    x = 40, y = 40, width = 800, height = 90
end type

event change
    case this.text
        when "begin"
            refuses = false
            pages.car.parts.SelectTab(1)
            pages.SelectTab(1)
            told.text = ""
        when "turns"
            pages.SelectTab(2)
        when "turns_back"
            pages.SelectTab(1)
        when "turns_all"
            pages.SelectTab(2)
            pages.car.parts.SelectTab(2)
        when "turns_inner_first"
            pages.car.parts.SelectTab(2)
            pages.SelectTab(2)
        when "turns_for_good"
            pages.SelectTab(2)
            refuses = true
        when "closes"
            pages.CloseTab(pages.car)
    end case
end event

type told from statictext within form
    x = 900, y = 40, width = 1000, height = 90
end type

type named from statictext within form
    x = 40, y = 168, width = 300, text = "&Customer"
end type

type customer from singlelineedit within form
    x = 400, y = 160, width = 800, height = 90
end type

event change
    tell("customer")
end event

type pages from tab within form
    x = 40, y = 300, width = 1800, height = 900
    createondemand = true
end type

event selchanging
    if refuses then return 1
end event

type car from userobject within pages
    text = "C&ar"
end type

type modelled from statictext within car
    x = 40, y = 48, width = 300, text = "&Model"
end type

type model from singlelineedit within car
    x = 400, y = 40, width = 800, height = 90
end type

event change
    tell("model")
end event

type paid from checkbox within car
    x = 40, y = 160, width = 400, text = "&Paid"
end type

event clicked
    tell("paid")
end event

type save from commandbutton within car
    x = 500, y = 160, width = 400, text = "Save"
    default = true
end type

event clicked
    tell("save")
end event

type parts from tab within car
    x = 40, y = 300, width = 1600, height = 400
end type

type wheels from userobject within parts
    text = "Wheels"
end type

type worn from statictext within wheels
    x = 900, y = 48, width = 300, text = "&Worn"
end type

type tyre from singlelineedit within wheels
    x = 40, y = 40, width = 800, height = 90
end type

event change
    tell("tyre")
end event

type seats from userobject within parts
    text = "Seats"
end type

type cover from singlelineedit within seats
    x = 40, y = 40, width = 800, height = 90
end type

event change
    tell("cover")
end event

type delivery from userobject within pages
    text = "D&elivery"
end type

event released ovm_lbuttonup
    tell("delivery")
end event

type supplied from statictext within delivery
    x = 40, y = 48, width = 300, text = "&Supplier"
end type

type supplier from singlelineedit within delivery
    x = 400, y = 40, width = 800, height = 90
end type

event change
    tell("supplier")
end event

type returned from checkbox within delivery
    x = 40, y = 160, width = 400, text = "Sent &back"
end type

event clicked
    tell("returned")
end event

type remove from commandbutton within delivery
    x = 500, y = 160, width = 400, text = "&Delete"
end type

event clicked
    tell("delete")
end event

type place from singlelineedit within delivery
    x = 100, y = 460, width = 800, height = 90
end type

event change
    tell("place")
end event

type notes from userobject within pages
    text = "&Notes"
end type

type note from singlelineedit within notes
    x = 400, y = 40, width = 800, height = 90
end type

event change
    tell("note")
end event
