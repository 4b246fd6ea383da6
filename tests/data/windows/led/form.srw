global type form from window
    title = "Led"
    width = 2000, height = 1600
end type

// The usual check.
public subroutine check (singlelineedit field)
    if field.text <> "no" then return
    MessageBox("Led", "That is none of ours")
    field.SetFocus()
end subroutine

type order from singlelineedit within form
    x = 40, y = 40, width = 800, height = 90
end type

event change
    noting beside
    asking before
    case this.text
        when "question"
            MessageBox("Led", "Well?")
        when "window off and on"
            parent.enabled = false
            parent.enabled = true
        when "other page"
            pages.SelectTab(2)
        when "other page and question"
            pages.SelectTab(2)
            MessageBox("Led", "Well?")
        when "question and other page"
            pages.post SelectTab(2)
            MessageBox("Led", "Well?")
        when "first page"
            pages.SelectTab(1)
        when "other page and its field"
            pages.SelectTab(2)
            pages.two.found.SetFocus()
        when "field of the other page"
            pages.two.found.SetFocus()
        when "question and field of the other page"
            MessageBox("Led", "Well?")
            pages.two.found.SetFocus()
        when "pages off and on"
            pages.enabled = false
            Yield()
            pages.enabled = true
        when "page off and on"
            pages.one.enabled = false
            Yield()
            pages.one.enabled = true
        when "leads on"
            remark.SetFocus()
        when "locks and asks"
            customer.enabled = false
            MessageBox("Led", "Well?")
            customer.enabled = true
        when "locks the code and asks"
            code.enabled = false
            MessageBox("Led", "Well?")
            code.enabled = true
        when "locks and opens"
            customer.enabled = false
            Open(before)
            customer.enabled = true
        when "locks"
            customer.enabled = false
        when "locks the next one"
            address.enabled = false
        when "unlocks the next one"
            address.enabled = true
        when "unlocks"
            customer.enabled = true
        when "note"
            Open(beside)
        when "window with a field"
            Open(before)
    end case
end event

type customer from singlelineedit within form
    x = 40, y = 160, width = 800, height = 90
end type

event modified
    parent.check(this)
end event

type address from singlelineedit within form
    x = 40, y = 280, width = 800, height = 90
end type

event modified
    parent.check(this)
end event

type remark from singlelineedit within form
    x = 40, y = 400, width = 800, height = 90
end type

event modified
    parent.check(this)
end event

type amount from singlelineedit within form
    x = 40, y = 520, width = 800, height = 90
end type

// Its last letter asks, and leads on.
type code from singlelineedit within form
    x = 40, y = 640, width = 800, height = 90
end type

event change
    if text <> "XY" then return
    MessageBox("Led", "A new one")
    remark.SetFocus()
end event

type town from dropdownlistbox within form
    x = 900, y = 640, width = 600, height = 400
    allowediting = true
end type

type pages from tab within form
    x = 40, y = 800, width = 1800, height = 700
end type

type one from userobject within pages
    text = "Search"
end type

type search from singlelineedit within one
    x = 40, y = 40, width = 1200
end type

type limit from singlelineedit within one
    x = 40, y = 160, width = 1200
end type

type two from userobject within pages
    text = "Found"
end type

type found from singlelineedit within two
    x = 40, y = 40, width = 1200
end type

type three from userobject within pages
    text = "Notes"
end type
