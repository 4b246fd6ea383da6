// All deliveries; the current one can be handed over.
global type desk from window
    title = "Deliveries"
    width = 3600, height = 1500
end type

event open
    list.SetTransObject(sqlca)
    if list.Retrieve() < 0 then MessageBox("Deliveries", list.DBErrorMessage())
end event

event close
    disconnect;
end event

// Saves what the customer has signed, and says so when that fails.
public subroutine keep (long row)
    list.SetItem(row, "delivered", DateTime(Today(), Now()))
    if list.Update() = 1 then
        commit;
        if sqlca.sqlstatus = 0 then return
    end if
    rollback;
    MessageBox("Not saved", list.DBErrorMessage())
    list.Retrieve()
end subroutine

type list from gridlet within desk
    x = 40, y = 40, width = 3480, height = 1160
    gridletname = "deliveries"
end type

event doubleclicked
    if row > 0 then hand_over.TriggerEvent("clicked")
end event

type hand_over from commandbutton within desk
    x = 40, y = 1240, width = 600
    text = "&Hand over"
    default = true
end type

event clicked
    note paper
    long row = list.GetRow()
    if row = 0 then return
    OpenWithParm(paper, list)
    if message.doubleparm = 1 then keep(row)
end event
