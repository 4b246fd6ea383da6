// A Gridlet writes two rows, and in the events of its update scripts work in the same transaction. A plan has
// a letter for each event, and behind it one for each step:
//
//     S updatestart; 1, 2 sql of each row; E dberror; F updateend; P the first sqlpreview
//     i inserts a row, u by another Gridlet; c commits, t by a text, r rolls back, d disconnects
//     a switches autocommit on; x fails; (...) yields, while that runs as an event of its own
//
// Before them stand b for a row before the update, a for autocommit and x when the second row is refused.
global type updating from application
    string plans = "@PLANS@", plan, told
    long last = 10
    ledger books
    observed store
    datastore other
end type

public function string next_plan ()
    string flags = Left(plans, Pos(plans, " "))
    told = ""
    books = create ledger
    store = create observed
    other = create datastore
    log_in(Pos(flags, "a") > 0)
    define(store)
    define(other)
    if Pos(flags, "b") > 0 then run("i")
    plan = Mid(plans, Len(flags), Pos(plans, "|") - Len(flags)) + " "
    plans = Mid(plans, Pos(plans, "|") + 1)
    last += 2
    long first = last - 1
    store.SetItem(store.InsertRow(0), "mark", first)
    store.SetItem(store.InsertRow(0), "mark", last)
    if Pos(flags, "x") > 0 then store.SetItem(2, "mark", 1)
    save(first)
    return told
end function

// By who tries again.
public function string write_the_rest ()
    long first = store.GetItemNumber(1, "mark")
    plan = ""
    told = ""
    if store.GetItemNumber(2, "mark") = 1 then store.SetItem(2, "mark", first + 1)
    other.Update()
    save(first)
    disconnect using books;
    return told
end function

private subroutine save (long first)
    int answer = -2
    try
        answer = store.Update()
    catch (runtimeerror e)
    end try
    told += " U" + String(first) + ":" + String(answer)
    run("c")
end subroutine

private subroutine log_in (boolean autocommit)
    @CONNECTION@
    books.autocommit = autocommit
    connect using books;
end subroutine

private subroutine define (datastore it)
    string mistakes
    it.Create("update marks~nretrieve~nselect mark from marks;~nend retrieve~nlong mark key", mistakes)
    it.SetTransObject(books)
end subroutine

public subroutine happens (string it)
    long at = Pos(plan, " " + it)
    if it <> "P" then told += " " + it
    if at = 0 then return
    string steps = Mid(plan, at + 2, Pos(plan, " ", at + 1) - at - 2)
    if it = "P" then plan = Left(plan, at)
    run(steps)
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
    long row
    string name = letter
    case letter
        when "i"
            last++
            row = last
            insert into marks values (:row) using books;
            name += String(row)
        when "u"
            last++
            row = last
            other.SetItem(other.InsertRow(0), "mark", row)
            answer = other.Update()
            name += String(row)
        when "c"
            commit using books;
        when "t"
            execute immediate "commit" using books;
        when "r"
            rollback using books;
        when "a"
            books.autocommit = true
        when "d"
            disconnect using books;
        when "x"
            zero = 1 / zero
    end case
    if letter <> "u" then answer = books.sqlstatus
    told += " " + name + ":" + String(answer)
    if letter = "d" then log_in(books.autocommit)
end subroutine
