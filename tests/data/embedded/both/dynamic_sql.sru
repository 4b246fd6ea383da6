global type dynamic_sql from sql_test
    dynamicstagingarea own
end type

public subroutine test_prepared ()
    long id = 4
    string name = "Barbara", nothing
    start()
    own = create dynamicstagingarea
    execute this.own;                                // fails 20
    prepare own from "insert into people (id, name, amount) values (?, ? || 'it''s ?', ?)";
    own.markercount                                  // => 3
    db.previewed = own.preparedtext                  // => false
    execute own using :id, :name;
    status()                                         // => Mismatch between prepared number of substitution variables and execute parameters
    db.failed_statement = own.preparedtext           // => true
    execute own using :id, :name, :id;
    listed("select name from people where id = 4")   // => Barbarait's ?
    nothing = null
    prepare own from :nothing;
    own.preparedtext + String(own.markercount)       // => " 0"
    destroy own
    execute own;                                     // fails 2
end subroutine

public subroutine test_markers_of_a_long_text ()
    long id = 2
    string name
    declare found dynamic cursor for sqlsa;
    start()
    prepare sqlsa from "select name from people where" + Space(70000) + "id = ?";
    open found;
    status()                                         // => Mismatch between prepared number of substitution variables and execute parameters
    open dynamic found using :id;
    fetch found into :name;
    name                                             // => Grace
end subroutine

public subroutine test_described ()
    declare found dynamic cursor for sqlsa;
    start("create table every (l integer, ll bigint, d double precision, de numeric(12, 4), s varchar(9), " +
          "da date, t time, dt timestamp, bo boolean)")
    must("insert into every values (7, 9007199254740993, 0.25, 12.5625, 'text', '2026-12-24', '18:30:00', " +
         "'2026-12-24 18:30:00', true)")
    must("insert into every (l) values (8)")
    prepare sqlsa from "select * from every where l >= ? and coalesce(s, 'text') = ? order by l";
    describe sqlsa into sqlda;
    status() + String(sqlda.inputcount) + String(sqlda.outputcount) // => ok29
    parametertype wanted[] = {parameterlong, parameterlonglong, parameterdouble, parameterdecimal, parameterstring,
                              parameterdate, parametertime, parameterdatetime, parameterboolean}
    long i
    for i = 1 to 9
        sqlda.outputtype[i] = wanted[i]              // => true
    end for
    sqlda.SetDynamicParm(1, 7)                       // => 1
    sqlda.SetDynamicParm(2, "text")                  // => 1
    db.at_preview = "clear descriptor"
    open found using descriptor sqlda;
    fetch found using descriptor sqlda;
    status()                                         // => ok
    sqlda.GetDynamicNumber(1)                        // => double 7
    sqlda.GetDynamicNumber(2) > 9e15                 // => true
    sqlda.GetDynamicDecimal(2)                       // => decimal 9007199254740993
    sqlda.GetDynamicNumber(3)                        // => 0.25
    sqlda.GetDynamicNumber(4)                        // => 12.5625
    sqlda.GetDynamicDecimal(4) = 12.5625             // => true
    sqlda.GetDynamicString(5)                        // => text
    sqlda.GetDynamicDate(6)                          // => date 2026-12-24
    sqlda.GetDynamicTime(7)                          // => time 18:30:00
    sqlda.GetDynamicDateTime(8)                      // => datetime 2026-12-24 18:30:00
    sqlda.GetDynamicNumber(9)                        // => 1
    sqlda.GetDynamicString(1)                        // => ""
    fetch found using descriptor sqlda;
    sqlda.outputlong[1]                              // => 8
    sqlda.GetDynamicNumber(2)                        // => null double
    sqlda.GetDynamicDecimal(4)                       // => null decimal
    sqlda.GetDynamicString(5)                        // => null string
    sqlda.GetDynamicDate(6)                          // => null date
    fetch found using descriptor sqlda;
    status()                                         // => not found
end subroutine

public subroutine test_change_with_a_descriptor ()
    decimal none
    long id
    declare change dynamic procedure for sqlsa;
    start()
    none = null
    prepare sqlsa from "update people set name = ?, amount = ? where id = ?";
    describe sqlsa into sqlda;
    String(sqlda.inputcount) + String(sqlda.outputcount) // => 30
    listed("select count(*) from people where name is null") // => 0
    prepare sqlsa from "update people set name = ?, amount = ? where id = ?";
    char letter = "A"
    sqlda.SetDynamicParm(1, letter)
    sqlda.SetDynamicParm(2, none)                    // => 1
    sqlda.SetDynamicParm(3, 1)
    execute dynamic change using descriptor sqlda;
    status() + String(sqlca.rowcount)                // => ok1
    fetch change using descriptor sqlda;
    status()                                         // => Open <cursor> or execute <procedure> must reference DESCRIPTOR
    fetch change into :id;
    status() + String(db.error_code)                 // => not found-4
    close change;
    listed("select name from people where amount is null order by id") // => A Grace
end subroutine

public subroutine test_fetch_without_describe ()
    dynamicdescriptionarea fresh = create dynamicdescriptionarea
    declare found dynamic cursor for sqlsa;
    start()
    prepare sqlsa from "select name, id from people order by id";
    open found;
    fetch last found using descriptor fresh;
    String(fresh.outputcount) + fresh.GetDynamicString(1) + String(fresh.GetDynamicNumber(2)) // => 2Edsger3
    destroy fresh
    fetch found using descriptor fresh;              // fails 2
end subroutine

public subroutine test_places_outside ()
    int nowhere
    long list[] = {1}
    start()
    prepare sqlsa from "select nothing from people where id = ?";
    describe sqlsa into sqlda;
    String(sqlca.sqlstatus) + String(sqlda.inputcount) + String(sqlda.outputcount) // => -110
    sqlda.SetDynamicParm(0, 1)                       // => -1
    sqlda.SetDynamicParm(2, 1)                       // => -1
    sqlda.SetDynamicParm(1, list)                    // => -1
    sqlda.SetDynamicParm(1, 1)                       // => 1
    sqlda.SetDynamicParm(1, Blob("x"))               // => -1
    sqlda.inputtype[1] = parameterother              // => true
    sqlda.GetDynamicNumber(1)                        // => 0
    sqlda.GetDynamicDecimal(-1)                      // => 0
    sqlda.GetDynamicString(1)                        // => ""
    sqlda.GetDynamicDate(1)                          // => 1900-01-01
    sqlda.GetDynamicTime(1) = Time("00:00:00")       // => true
    nowhere = null
    sqlda.GetDynamicString(nowhere)                  // => null string
    sqlda.SetDynamicParm(nowhere, 1)                 // => null integer
end subroutine
