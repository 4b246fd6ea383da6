// Documents in a database: each customer's offer, as the program that people have for it makes it.
//
//     ./run examples/papers        keeps them in the SQLite file papers.db
global type papers from application
end type

event open
    desk it
    sqlca.connecttext = "papers.db"
    connect;
    execute immediate "create table if not exists papers (name text primary key, content blob)";
    commit;
    Open(it)
end event
