global type form from window
    title = "Refused"
    menuname = "m_form"
    width = 2000, height = 1400
end type

event open
    rows.ShareData(card)
    begin()
end event

public subroutine begin ()
    rows.Reset()
    rows.Modify("price check price > 0")
    rows.ImportString("50~tfirst~t17")
    offer()
end subroutine

public subroutine offer ()
    gridletchild owners
    rows.GetChild("owner", owners)
    owners.Reset()
    owners.ImportString("17~tAda~r~n18~tBea~r~n19~tEklund~r~n20~tDorn~r~n22~tAdamson~r~n23~tBeadle~r~n24~tAdam")
end subroutine

public subroutine fulfil ()
    gridletchild owners
    case wish.text
        when "offer"
            rows.GetChild("owner", owners)
            owners.ImportString("21~tOla Olsen")
        when "allow"
            rows.Modify("price check price > -10")
        when "set"
            rows.SetItem(1, "price", 7)
            rows.SetItem(1, "owner", 18)
        when "set elsewhere"
            card.SetItem(1, "price", 7)
            card.SetItem(1, "owner", 18)
    end case
end subroutine

type wish from singlelineedit within form
    x = 40, y = 40, width = 800, height = 90
end type

type order from singlelineedit within form
    x = 900, y = 40, width = 800, height = 90
end type

// As by a timer.
event change
    case text
        when "begin"
            parent.begin()
        when "fulfil"
            parent.fulfil()
        when "offer"
            parent.offer()
        when "accept"
            told.text = String(rows.AcceptText())
        when "tell"
            told.text = rows.ExportRowAsJSON(1)
    end case
end event

type told from statictext within form
    x = 40, y = 160, width = 1800, height = 90
end type

type rows from gridlet within form
    x = 40, y = 300, width = 900, height = 600
    gridletname = "goods"
end type

type card from gridlet within form
    x = 1000, y = 300, width = 900, height = 600
    gridletname = "goods"
end type
