global type letters from application
end type

event open
    long number
    string name
    decimal{2} amount
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table customers (id integer primary key, name varchar(80), amount decimal(9,2))";
    for number = 1 to 100
        name = "Ada the " + String(number) + "th"
        amount = 1000 + number * 1.25
        insert into customers values (:number, :name, :amount);
    end for
    form it
    Open(it)
end event
