global type shop from nonvisualobject
end type

public subroutine begin ()
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table parts (number integer)";
    commit;
end subroutine

public subroutine sell (long order, boolean fails)
    int zero
    insert into parts values (:order);
    if fails then zero = 1 / zero
    insert into parts values (:order);
    commit;
end subroutine

public subroutine let_fail (shop other)
    try
        other.sell(1, true)
    catch (runtimeerror e)
    end try
end subroutine

public subroutine add (long part)
    insert into parts values (:part);
end subroutine

public subroutine ask (clerk it)
    it.answer()
end subroutine

public function long rows ()
    long count
    select count(*) into :count from parts;
    return count
end function

public function long half_orders ()
    long count
    select count(*) into :count from (select number from parts group by number having count(*) <> 2);
    return count
end function
