// Letters to all customers of examples/billing who owe something, to be looked through, changed and printed.
//
//     ./run examples/billing
//     ./run examples/reminders            in the same folder, where billing.db is
global type reminders from application
end type

event open
    letters desk
    sqlca.connecttext = "billing.db"
    connect;
    if sqlca.sqlstatus <> 0 then
        MessageBox("Reminders", sqlca.messagetext)
        return
    end if
    Open(desk)
end event
