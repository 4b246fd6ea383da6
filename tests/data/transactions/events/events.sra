// Works in one transaction over many events, a letter for each step:
//
//     i inserts a row, u by a Gridlet, q by a query; s sets a savepoint, k goes back to it
//     c commits, e by a text, r rolls back
//     x fails, b is broken off
//     (...) yields, while that runs as an event of its own; <...> also catches its error
//     [...] the same while a response window is open
global type events from application
    long row, next_level
    string next_steps
    question asked[]
end type

@SYSTEMERROR@

public subroutine begin (string steps)
    this.post work(steps, 1)
end subroutine

public subroutine log_in (string nothing)
    @CONNECTION@
    connect;
end subroutine

public subroutine work (string steps, long level)
    int at
    try
        for at = 1 to Len(steps)
            string letter = Mid(steps, at, 1)
            if Pos("(<[", letter) > 0 then
                string inner = part_of(Mid(steps, at + 1))
                at += Len(inner) + 1
                wait_for(letter, inner, level)
            else
                take(letter, level)
            end if
        end for
    finally
        answer(level)
    end try
end subroutine

// The window that this event runs in.
private subroutine answer (long level)
    if UpperBound(asked) < level then return
    if IsValid(asked[level]) then asked[level].post leave()
end subroutine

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

private subroutine wait_for (string kind, string steps, long level)
    if kind = "[" then
        question next
        next_steps = steps
        next_level = level + 1
        Open(next)
        return
    end if
    this.post work(steps, level + 1)
    if kind = "(" then
        Yield()
        return
    end if
    try
        Yield()
    catch (runtimeerror e)
    end try
end subroutine

private subroutine take (string letter, long level)
    int zero
    case letter
        when "i"
            row++
            insert into marks values (:row);
        when "u"
            row++
            insert_by_gridlet()
        when "q"
            row++
            @ADDROW@
        when "s"
            execute immediate "savepoint here";
        when "k"
            execute immediate "rollback to here";
        when "c"
            commit;
        when "e"
            execute immediate "commit";
        when "r"
            rollback;
        when "x"
            zero = 1 / zero
        when "b"
            answer(level)
            suicide short = create suicide
    end case
end subroutine

private subroutine insert_by_gridlet ()
    string mistakes
    datastore store = create datastore
    store.Create("update marks~nretrieve~nselect mark from marks;~nend retrieve~nlong mark key", mistakes)
    store.SetTransObject(sqlca)
    store.InsertRow(0)
    store.SetItem(1, "mark", row)
    store.Update()
end subroutine

// Reads on behind an event that has failed.
public function string two_rows ()
    long first, second
    declare each_one cursor for select mark from marks order by mark @FORUPDATE@;
    insert into marks values (101);
    insert into marks values (102);
    open each_one;
    fetch each_one into :first;
    this.post work("ix", 1)
    try
        Yield()
    catch (runtimeerror e)
    end try
    fetch each_one into :second;
    rollback;
    row = 0
    return String(first) + " " + String(second)
end function

// As the program sees them.
public function string rows ()
    string all
    long mark
    declare each cursor for select mark from marks order by mark;
    open each;
    if sqlca.sqlstatus < 0 then return "lost"
    fetch each into :mark;
    while sqlca.sqlstatus = 0
        all += " " + String(mark)
        fetch each into :mark;
    end while
    close each;
    return all
end function
