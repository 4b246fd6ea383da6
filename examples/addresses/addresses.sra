// An address book that is kept in a database: ./run examples/addresses
global type addresses from application
end type

event open
    sqlca.connecttext = "addresses.db"
    connect;
    if sqlca.sqlstatus <> 0 then
        MessageBox("The addresses can't be read", sqlca.messagetext)
        return
    end if
    execute immediate "create table if not exists people (number integer primary key autoincrement, " +
                      "name varchar(80), phone varchar(40), born date, notes text)";
    commit;
    book it
    Open(it)
end event

event close
    disconnect;
    message.longparm = 0
end event
