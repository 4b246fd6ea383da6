// A column whose values are the rows of another Gridlet.
global type offers from application
end type

event open
    long i
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table clients (number integer, name varchar(40), city varchar(40), owes numeric(9, 2))";
    for i = 1 to 200
        string client = Mid("Zoe  Ada  Mia  Ben  Cleo ", 1 + Mod(i, 5) * 5, 5)
        client = Trim(client) + " " + String(i)
        insert into clients values (:i, :client, 'Leeds', :i);
    end for
    form it
    Open(it)
end event
