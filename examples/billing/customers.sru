global type customers from nonvisualobject
end type

public subroutine set_up ()
    execute immediate "create table if not exists customers (" +
                      "number integer primary key, name varchar(80) not null unique)";
end subroutine

// Whoever is not known yet becomes a customer.
public function long number_of (string name)
    long number
    select number into :number from customers where name = :name;
    if sqlca.sqlstatus = 100 then
        select coalesce(max(number), 0) + 1 into :number from customers;
        insert into customers (number, name) values (:number, :name);
    end if
    return number
end function

public function string name_of (long number)
    string name
    select name into :name from customers where number = :number;
    return name
end function

public function string overview ()
    string lines, name
    decimal{2} bought, owed
    declare everybody cursor for
        select name, sum(quantity * price), sum(case when paid is null then quantity * price end)
          from customers join invoices on customer = customers.number
         group by name
         order by name;

    open everybody;
    fetch everybody into :name, :bought, :owed;
    while sqlca.sqlstatus = 0
        lines += name + " has bought for " + String(bought, "#,##0.00")
        if not IsNull(owed) then lines += " and owes " + String(owed, "#,##0.00")
        lines += "~n"
        fetch everybody into :name, :bought, :owed;
    end while
    close everybody;
    return lines
end function
