// A Gridlet writes two rows, and in the events of its update scripts work in the same transaction. A plan has
// a letter for each event, and behind it one for each step:
//
//     S updatestart; 1, 2 sql of each row; E dberror; F updateend
//     i inserts a row, u by another Gridlet; c commits, t by a text, r rolls back, d disconnects
//     a switches autocommit on; x fails; (...) yields, while that runs as an event of its own
//
// Before them stand b for a row before the update, a for autocommit and x when the second row is refused.
global type updating from application
    string flags, plan, told
    long last = 10
    observed store
    datastore other
end type

public function string work (string given)
    flags = Left(given, Pos(given, " "))
    plan = Mid(given, Len(flags)) + " "
    told = ""
    store = create observed
    other = create datastore
    log_in(Pos(flags, "a") > 0)
    define(store)
    define(other)
    if Pos(flags, "b") > 0 then run("i")
    last += 2
    store.SetItem(store.InsertRow(0), "mark", last - 1)
    store.SetItem(store.InsertRow(0), "mark", last)
    if Pos(flags, "x") > 0 then store.SetItem(2, "mark", 1)
    save(last - 1)
    return told
end function

// What was not written before.
public function string write_the_rest (string nothing)
    long first = store.GetItemNumber(1, "mark")
    plan = ""
    told = ""
    if Pos(flags, "x") > 0 then store.SetItem(2, "mark", first + 1)
    save(first)
    told += " " + String(other.Update())
    run("c")
    disconnect;
    return told
end function

private subroutine save (long first)
    string name = " U" + String(first) + ":"
    try
        int answer = store.Update()
        told += name + String(answer)
    catch (runtimeerror e)
        told += name + "-2"
    end try
    run("c")
end subroutine

private subroutine log_in (boolean autocommit)
    @CONNECTION@
    sqlca.autocommit = autocommit
    connect;
end subroutine

private subroutine define (datastore it)
    string mistakes
    it.Create("update marks~nretrieve~nselect mark from marks;~nend retrieve~nlong mark key", mistakes)
    it.SetTransObject(sqlca)
end subroutine

public subroutine happens (string it)
    told += " " + it
    long at = Pos(plan, " " + it)
    if at > 0 then run(Mid(plan, at + 2, Pos(plan, " ", at + 1) - at - 2))
end subroutine

public subroutine run (string steps)
    int at
    for at = 1 to Len(steps)
        string letter = Mid(steps, at, 1)
        if letter = "(" then
            this.post run(Mid(steps, at + 1, Pos(steps, ")", at) - at - 1))
            at = Pos(steps, ")", at)
            Yield()
        else
            take(letter)
        end if
    end for
end subroutine

private subroutine take (string letter)
    int answer, zero
    string name = letter
    case letter
        when "i"
            last++
            insert into marks values (:last);
            name += String(last)
        when "u"
            last++
            other.SetItem(other.InsertRow(0), "mark", last)
            answer = other.Update()
            name += String(last)
        when "c"
            commit;
        when "t"
            execute immediate "commit";
        when "r"
            rollback;
        when "a"
            sqlca.autocommit = true
        when "d"
            disconnect;
        when "x"
            zero = 1 / zero
    end case
    if letter <> "u" then answer = sqlca.sqlstatus
    told += " " + name + ":" + String(answer)
    if letter = "d" then log_in(sqlca.autocommit)
end subroutine
