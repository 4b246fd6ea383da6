// Works in a database of its session as it is told, a letter for each step:
//
//     i inserts a row, g does it by a Gridlet, c commits, r rolls back, x fails
//     a(...) has another ledger work, a<...> also catches its error
//     a[...] does it by an event of that one, and waits for its end
global type ledger from nonvisualobject
    string name
    ledger others[4]
    long row, ended
    datastore store
end type

public subroutine meet (string called, ledger main, ledger first, ledger second, ledger far)
    name = called
    others[1] = main
    others[2] = first
    others[3] = second
    others[4] = far
    case called
        when "m"
            @MAIN@
        when "a"
            @FIRST@
        when "b"
            @SECOND@
        when "f"
            @FAR@
    end case
    connect;
    string mistakes
    store = create datastore
    store.Create("update marks~nretrieve~nselect mark from marks;~nend retrieve~nlong mark key", mistakes)
    store.SetTransObject(sqlca)
end subroutine

public function long unsaved ()
    return store.ModifiedCount()
end function

public subroutine leave ()
    ledger nobody[4]
    others = nobody
end subroutine

public subroutine work (string steps)
    int at
    try
        for at = 1 to Len(steps)
            string letter = Mid(steps, at, 1)
            int which = Pos("mabf", letter)
            if which > 0 then
                string inner = part_of(Mid(steps, at + 2))
                pass_on(others[which], Mid(steps, at + 1, 1), inner)
                at += Len(inner) + 2
            else
                take(letter)
            end if
        end for
    finally
        ended++
    end try
end subroutine

public function long events ()
    return ended
end function

// What the next closing bracket of the same depth ends.
private function string part_of (string steps)
    int at, depth = 1
    while depth > 0
        at++
        if Pos("(<[", Mid(steps, at, 1)) > 0 then depth++
        if Pos(")>]", Mid(steps, at, 1)) > 0 then depth --
    end while
    return Left(steps, at - 1)
end function

private subroutine pass_on (ledger other, string kind, string steps)
    case kind
        when "("
            other.work(steps)
        when "<"
            try
                other.work(steps)
            catch (runtimeerror e)
            end try
        when "["
            long before = other.events()
            other.post work(steps)
            while other.events() = before
            end while
    end case
end subroutine

private subroutine take (string letter)
    int zero
    case letter
        when "i"
            row++
            insert into marks values (:row);
        when "g"
            row++
            store.SetItem(store.InsertRow(0), "mark", row)
            store.Update()
        when "c"
            commit;
        when "r"
            rollback;
        when "x"
            zero = 1 / zero
    end case
end subroutine

// As its transaction sees them.
public function string rows ()
    string all = " " + name
    long mark
    declare each cursor for select mark from marks order by mark;
    open each;
    if sqlca.sqlstatus < 0 then return all + " lost"
    fetch each into :mark;
    while sqlca.sqlstatus = 0
        all += " " + String(mark)
        fetch each into :mark;
    end while
    close each;
    return all
end function
