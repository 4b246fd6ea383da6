// Invoices are numbered without gaps. One that is paid has the date of that.
global type invoices from nonvisualobject
end type

public subroutine set_up ()
    execute immediate "create table if not exists invoices (" +
                      "number integer primary key, " +
                      "customer integer not null references customers, " +
                      "article varchar(80) not null, " +
                      "quantity integer not null check (quantity > 0), " +
                      "price numeric(12, 2) not null, " +
                      "paid date)";
end subroutine

public subroutine write (long customer, string article, long quantity, decimal{2} price)
    long number
    select coalesce(max(number), 0) + 1 into :number from invoices;
    insert into invoices (number, customer, article, quantity, price)
         values (:number, :customer, :article, :quantity, :price);
end subroutine

public subroutine settle_oldest (long customer)
    date day = Today()
    update invoices set paid = :day
     where number = (select min(number) from invoices where customer = :customer and paid is null);
end subroutine

public function string open_ones ()
    string lines, name, article
    long number
    decimal{2} amount
    declare unpaid cursor for
        select invoices.number, name, article, quantity * price
          from invoices join customers on customer = customers.number
         where paid is null
         order by invoices.number;

    open unpaid;
    fetch unpaid into :number, :name, :article, :amount;
    while sqlca.sqlstatus = 0
        lines += String(number) + "  " + name + ", " + article + "  " + String(amount) + "~n"
        fetch unpaid into :number, :name, :article, :amount;
    end while
    close unpaid;
    return lines
end function
