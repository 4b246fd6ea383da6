// One letter, and a customer at a time in it. Fields that are named like a column show that of the row.
global type letters from window
    title = "Reminders"
    width = 3600, height = 2400
    datastore customers
end type

event open
    customers = create datastore
    customers.gridletname = "owing"
    customers.SetTransObject(sqlca)
    if customers.Retrieve() < 0 then MessageBox("Reminders", customers.DBErrorMessage())
    letter.PasteRTF(first_letter())
    letter.gtShareData(customers)
    tell_customer()
end event

event size
    letter.width = newwidth - 80
    letter.height = newheight - 260
    back.y = newheight - 180
    forth.y = newheight - 180
    whom.y = newheight - 160
    to_file.y = newheight - 180
    to_printer.y = newheight - 180
end event

event close
    disconnect;
end event

public function string field (string name)
    return "{\field{\*\fldinst MERGEFIELD " + name + "}{\fldrslt " + name + "}}"
end function

public function string first_letter ()
    return (
        "{\rtf1\ansi{\fonttbl{\f0 Arial;}}\f0\fs22 " +
        "{\b Orvant Furniture}\par\par\par " +
        field("name") + "\par\par\par " +
        "{\b Reminder}\par\par " +
        "Dear " + field("name") + ",\par\par " +
        "you may have missed that " + field("invoices") + " of our invoices are still open. " +
        "Please send us {\b " + field("owed") + "} within two weeks.\par\par " +
        "Yours sincerely}")
end function

public subroutine tell_customer ()
    whom.text = String(customers.GetRow()) + " of " + String(customers.RowCount())
end subroutine

type letter from richtextedit within letters
    x = 40, y = 40, width = 3480, height = 2000
    toolbar = true, popmenu = true
end type

type back from commandbutton within letters
    x = 40, y = 2080, width = 400
    text = "&Before"
end type

event clicked
    letter.ScrollPriorRow()
    tell_customer()
end event

type forth from commandbutton within letters
    x = 480, y = 2080, width = 400
    text = "&Next"
end type

event clicked
    letter.ScrollNextRow()
    tell_customer()
end event

type whom from statictext within letters
    x = 920, y = 2100, width = 500
end type

type to_file from commandbutton within letters
    x = 1460, y = 2080, width = 600
    text = "Save as &PDF"
end type

event clicked
    if letter.SaveDocument("reminders.pdf") = 1 then MessageBox("Reminders", "All letters are in reminders.pdf")
end event

type to_printer from commandbutton within letters
    x = 2100, y = 2080, width = 600
    text = "Print &all"
end type

event clicked
    if PrintGetPrinters() = "" then
        MessageBox("Reminders", "There is no printer. The letters can be saved as PDF.")
    else
        letter.PrintEx(true)
    end if
end event
