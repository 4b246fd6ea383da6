global type desk from window
    title = "Desk"
    width = 3600, height = 2000
end type

event open
    orders.SetTransObject(sqlca)
    lines.SetTransObject(sqlca)
    orders.Retrieve()
    lines.Retrieve()
    show_lines()
end event

// Those of the current order.
public subroutine show_lines ()
    string id = "0"
    if orders.GetRow() > 0 then id = orders.GetItemString(orders.GetRow(), "id")
    if id = "" then id = "0"
    lines.SetFilter("order_id = " + id)
    lines.Filter()
end subroutine

public function boolean save_all ()
    int done = orders.Update(true, false)
    if done = 1 then done = lines.Update(true, false)
    if done < 1 then
        state.text = "Not saved: " + orders.DBErrorMessage() + lines.DBErrorMessage()
        rollback;
        return false
    end if
    commit;
    if sqlca.sqlstatus <> 0 then
        state.text = "Not saved: " + sqlca.messagetext
        return false
    end if
    orders.ResetUpdate()
    lines.ResetUpdate()
    show_lines()
    state.text = "Saved"
    return true
end function

type orders from gridlet within desk
    x = 40, y = 40, width = 3500, height = 600
    gridletname = "entered"
end type

event rowchange
    parent.show_lines()
end event

type lines from gridlet within desk
    x = 40, y = 700, width = 3500, height = 600
    gridletname = "entered_lines"
end type

type neworder from commandbutton within desk
    x = 40, y = 1400, width = 600
    text = "New &order"
end type

event clicked
    long row = orders.InsertRow(0)
    orders.SetFocus()
    orders.SetRow(row)
    orders.SetColumn("customer")
end event

type newline from commandbutton within desk
    x = 700, y = 1400, width = 600
    text = "New &line"
end type

event clicked
    long row = lines.InsertRow(0)
    lines.SetItem(row, "order_id", orders.GetItemNumber(orders.GetRow(), "id"))
    lines.SetFocus()
    lines.SetRow(row)
    lines.SetColumn("article")
end event

type save from commandbutton within desk
    x = 1360, y = 1400, width = 600
    text = "&Save"
end type

event clicked
    save_all()
end event

type again from commandbutton within desk
    x = 2020, y = 1400, width = 600
    text = "&Reconnect"
end type

event clicked
    disconnect;
    connect;
    state.text = "Connected " + String(sqlca.sqlstatus)
end event

type state from statictext within desk
    x = 40, y = 1560, width = 3400, height = 160
end type
