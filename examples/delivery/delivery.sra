// Deliveries, which customers sign for on the screen, with a pen or the mouse.
//
//     ./run examples/delivery
//
// All is kept in the SQLite file delivery.db. Each signed note also becomes a picture, such as note1.png.
global type delivery from application
end type

event open
    long known
    desk van
    sqlca.connecttext = "delivery.db"
    connect;
    execute immediate "create table if not exists deliveries (number integer primary key autoincrement, " +
                      "customer varchar(80) not null, goods varchar(200) not null, " +
                      "remark varchar(2000), signature text, delivered timestamp)";
    select count(*) into :known from deliveries;
    if known = 0 then
        execute immediate "insert into deliveries (number, customer, goods) values " +
                          "(1, 'Ada Lovelace', '1 desk, 2 lamps'), " +
                          "(2, 'Grace Hopper', '4 shelves'), " +
                          "(3, 'Conor O''Brien', '4 chairs')";
    end if
    commit;
    Open(van)
end event
