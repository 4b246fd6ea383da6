// Contracts that are opened from the rows of a Gridlet; `save` tells how the first one is stored.
global type contracts from application
end type

event open
    @CONNECTION@
    connect;
    execute immediate "create table offers (id integer primary key, customer varchar(40), contract blob)";
    execute immediate "insert into offers (id, customer) values (1, 'Ada'), (2, 'Grace')";
    blob note
    int file = FileOpen("@FOLDER@/note.ole", filestream)
    FileReadEx(file, note)
    FileClose(file)
    updateblob offers set contract = :note where id = 1;
    commit;
    form it
    Open(it)
end event
