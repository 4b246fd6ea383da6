// Works as it is told, a letter for each step.
global type ledger from nonvisualobject
    long calls
end type

public subroutine work (string steps)
    int at
    calls++
    @CONNECTION@
    connect;
    for at = 1 to Len(steps)
        take(Mid(steps, at, 1))
    end for
end subroutine

// What it gives can't travel to another program, which only the value tells.
public function any give (string steps)
    datastore odd = create datastore
    any given = odd
    work(steps)
    return given
end function

public function long called ()
    return calls
end function

private subroutine take (string letter)
    long count
    case letter
        when "i"
            insert into marks values (1);
        when "c"
            commit;
        when "r"
            rollback;
        when "e"
            execute immediate "commit";
        when "u"
            execute immediate "insert into marks values (1); commit; insert into marks values (1)";
        when "z"
            disconnect;
            connect;
        when "l", "d", "f", "k", "F", "N", "W"
            work_apart(letter)
        when "s"
            select count(*) into :count from marks;
        when "p"
            this.post work("ix")
            Yield()
        when "w"
            insert into nowhere values (1);
        when "y"
            try
                fail()
            catch (runtimeerror e)
            end try
        when "t"
            try
                work_apart("f")
            catch (runtimeerror f)
            end try
        when "q"
        when "x"
            fail()
        when "n"
            throw create oops
        when "m"
            stillborn made = create stillborn
        else
            vote(letter)
    end case
end subroutine

// By a transaction object that ends with the routine.
private subroutine work_apart (string letter)
    transaction own = create transaction
    @OWN@
    connect using own;
    insert into marks values (1) using own;
    if letter = "k" then insert into promises values (99) using own;
    if letter = "d" then disconnect using own;
    try
        if Pos("fFNW", letter) > 0 then fail()
    finally
        if letter = "F" then destroy own
        if letter = "N" then own = null
        if letter = "W" then disconnect using own;
    end try
end subroutine

private subroutine fail ()
    int zero
    zero = 1 / zero
end subroutine

private subroutine vote (string letter)
    transactionserver host
    getcontextservice("TransactionServer", host)
    case letter
        when "S"
            host.setcomplete()
        when "A"
            host.setabort()
        when "E"
            host.enablecommit()
        when "D"
            host.disablecommit()
    end case
end subroutine
