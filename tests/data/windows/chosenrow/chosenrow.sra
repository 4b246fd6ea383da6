// Somebody works on an order elsewhere than in its row, while timers bring the rows anew.
global type chosenrow from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table orders (id integer primary key, name varchar(40))";
    form it
    Open(it)
end event
