global type procedures from sql_test
end type

private subroutine define (string head, string body)
    must("create " + head + " language plpgsql as $$ begin " + body + " end $$")
end subroutine

public subroutine test_outputs ()
    long id = 1
    string prefix = "', null); drop table people; --", name
    decimal{2} amount
    declare about procedure for about_person(:id, :prefix);
    declare by_name procedure for about_person @prefix = :prefix, @wanted = 3;
    start()
    define("procedure about_person (wanted int, prefix text, out its_name text, out its_amount numeric)",
           "select prefix || name, amount into its_name, its_amount from people where id = wanted;")
    execute about;
    status()                                         // => ok
    db.kind = sqlexecute                             // => true
    execute about;
    status()                                         // => Procedure has already been executed
    fetch about into :name, :amount;
    name + String(amount)                            // => ', null); drop table people; --Ada10.50
    close about;
    prefix = ""
    execute by_name;
    fetch by_name into :name, :amount;
    name + String(amount)                            // => Edsger-3.25
end subroutine

public subroutine test_without_results ()
    long id = 2
    declare forget procedure for forget(:id);
    declare failing procedure for failing;
    start()
    define("procedure forget (wanted int)", "delete from people where id = wanted;")
    define("procedure failing ()", "raise exception 'Not today';")
    execute forget;
    status() + String(db.error_code)                 // => not found-4
    id = 3
    execute forget;
    status()                                         // => not found
    close forget;
    status()                                         // => Procedure has not been executed or has no results
    execute failing;
    sqlca.sqlstatus < 0 and Pos(status(), "Not today") > 0 // => true
    listed("select name from people")                // => Ada
end subroutine

public subroutine test_several_results ()
    long least = 2, id, total
    string name, all
    declare report procedure for report(:least);
    declare any_report dynamic procedure for sqlsa;
    start()
    define("procedure report (least_id int, out names refcursor, out pairs refcursor, out total int)",
           "open names for select name from people where id >= least_id order by id; " +
           "open pairs for select id, name from people where id < least_id; total := 42;")
    execute report;
    fetch report into :name;
    while sqlca.sqlstatus = 0
        all += name
        fetch report into :name;
    end while
    all + " " + status()                             // => GraceEdsger not found
    fetch report into :id, :name;
    String(id) + name                                // => 1Ada
    fetch report into :id, :name;
    status()                                         // => not found
    fetch report into :total;
    total                                            // => 42
    fetch report into :total;
    fetch report into :total;
    status()                                         // => not found
    close report;
    status()                                         // => ok

    prepare sqlsa from "execute report(?)";
    least = 3
    execute dynamic any_report using :least;
    fetch any_report using descriptor sqlda;
    String(sqlda.outputcount) + sqlda.GetDynamicString(1) // => 1Edsger
    fetch any_report using descriptor sqlda;
    fetch any_report using descriptor sqlda;
    String(sqlda.outputcount) + sqlda.GetDynamicString(2) // => 2Ada
end subroutine
