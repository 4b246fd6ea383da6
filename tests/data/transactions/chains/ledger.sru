// Works in a database of its session as it is told, a letter for each step:
//
//     i inserts a row, g does it by a Gridlet, c commits, r rolls back, x fails
//     a(...) has another ledger work, a<...> also catches its error
//     a[...] does it by an event of that one, and waits for its end
//     w has a Gridlet of the first write, while an event of the second fails that has inserted there, too
global type ledger from nonvisualobject
    string name
    ledger others[4]
    long row, ended
    slowstore store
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
    store = create slowstore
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
        when "w"
            long before = others[3].events()
            have_insert(others[3], others[2])
            others[2].write_slowly()
            while others[3].events() = before
            end while
        when "c"
            commit;
        when "r"
            rollback;
        when "x"
            zero = 1 / zero
    end case
end subroutine

// An event of the one, which goes on behind that.
public subroutine have_insert (ledger one, ledger other)
    long before = other.last_row()
    one.post insert_and_fail(other)
    while other.last_row() = before
    end while
end subroutine

// When the other one writes, or has ended.
public subroutine insert_and_fail (ledger other)
    int zero
    other.work("i")
    this.post let_go_on(other)
    while not other.is_writing()
    end while
    zero = 1 / zero
end subroutine

public subroutine let_go_on (ledger other)
    ended++
    other.go_on()
end subroutine

public function long last_row ()
    return row
end function

public subroutine write_slowly ()
    store.before_last = store.ModifiedCount() + 1
    take("g")
    if store.before_last > 0 then store.is_writing = true     // it could not even begin
    store.before_last = 0
end subroutine

public function boolean is_writing ()
    return store.is_writing
end function

public subroutine go_on ()
    store.is_writing = false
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
