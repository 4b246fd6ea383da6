global type values from sql_test
    int i
    uint ui
    long l
    ulong ul
    longlong ll
    longptr lp
    byte by
    real r
    double d
    decimal de
    boolean bo
    char c
    string s
    date da
    time t
    datetime dt
    blob bl
end type

private subroutine start_every_type ()
    start("create table every (id integer, i smallint, ui integer, l integer, ul bigint, ll bigint, lp bigint, " +
          "b smallint, r real, d double precision, de numeric(20, 4), bo boolean, c char(1), s text, da date, " +
          "t time, dt timestamp, bl " + either("blob", "bytea") + ")")
end subroutine

private subroutine store (long id)
    insert into every values (:id, :i, :ui, :l, :ul, :ll, :lp, :by, :r, :d, :de, :bo, :c, :s, :da, :t, :dt, :bl);
    status()                                         // => ok
end subroutine

private subroutine load (long id)
    select i, ui, l, ul, ll, lp, b, r, d, de, bo, c, s, da, t, dt, bl
      into :i, :ui, :l, :ul, :ll, :lp, :by, :r, :d, :de, :bo, :c, :s, :da, :t, :dt, :bl
      from every where id = :id;
    status()                                         // => ok
end subroutine

private function string nulls ()
    any all[] = {IsNull(i), IsNull(ui), IsNull(l), IsNull(ul), IsNull(ll), IsNull(lp), IsNull(by), IsNull(r),
                 IsNull(d), IsNull(de), IsNull(bo), IsNull(c), IsNull(s), IsNull(da), IsNull(t), IsNull(dt),
                 IsNull(bl)}
    string marks
    long each
    for each = 1 to UpperBound(all)
        if all[each] then marks += "n" else marks += "-"
    end for
    return marks
end function

public subroutine test_every_type_and_its_null ()
    start_every_type()
    i = -32768
    ui = 65535
    l = -2147483647
    ul = 4294967295
    ll = -9007199254740993
    lp = 9007199254740993
    by = 255
    r = 1.5
    d = 1.23456789012345e-100
    de = -12345678901.0625
    bo = true
    c = "'"
    s = "Grüße 😀"
    da = Date("1815-12-10")
    t = Time("23:59:58.25")
    dt = DateTime(Date("2026-02-28"), Time("01:02:03.000004"))
    bl = Blob("bytes")
    store(1)
    insert into every (id) values (2);
    load(2)
    nulls()                                          // => nnnnnnnnnnnnnnnnn
    store(3)
    load(1)
    nulls()                                          // => -----------------
    i                                                // => integer -32768
    ui                                               // => 65535
    l                                                // => -2147483647
    ul                                               // => 4294967295
    ll                                               // => -9007199254740993
    lp                                               // => 9007199254740993
    by                                               // => 255
    r                                                // => real 1.5
    d = 1.23456789012345e-100                        // => true
    de                                               // => -12345678901.0625
    bo                                               // => true
    c                                                // => character '
    s                                                // => Grüße 😀
    da                                               // => date 1815-12-10
    t = Time("23:59:58.25")                          // => true
    dt = DateTime(Date("2026-02-28"), Time("01:02:03.000004")) // => true
    bl = Blob("bytes")                               // => true
    load(3)
    nulls()                                          // => nnnnnnnnnnnnnnnnn
end subroutine

public subroutine test_hostile_texts ()
    string texts[] = {"", "'", "''", "~"", "'); drop table notes; --", "x' or '1'='1", "\", "\'; select 1; --",
                      "?", "':id ?'", "$$", "$1", "/*", "*/ --", "{fn now()}", "{", "a~r~nb", " padded ", "%", "null",
                      "ʼ＇", Fill("long '", 70000)}
    string text, back
    long id, count
    start("create table notes (id integer, text text)")
    prepare sqlsa from "insert into notes /* ? */ values (?, ?) -- ?";
    for id = 1 to UpperBound(texts)
        text = texts[id]
        insert into notes values (:id, :text);
        execute sqlsa using :id, :text;
        select count(*), max(text) into :count, :back from notes where text = :text;
        status() + String(count)                     // => ok2
        back = text                                  // => true
    end for
end subroutine

public subroutine test_values_stay_operands ()
    long minus = -1, result
    string text = "\' || name || '"
    start()
    select 5 -:minus into :result from people where id = 1;
    status() + String(result)                        // => ok6
    // Where the database would not see a marker, no value goes.
    if is_postgresql then
        text = "$$ || name || $$"
        select $$ :text $$ into :text from people where id = 1;
    else
        text = "] from people --"
        select name as [ :text ] into :text from people where id = 1;
    end if
    sqlca.sqlstatus                                  // => -1
end subroutine

public subroutine test_indicators ()
    int first = 5
    long second = 5
    decimal amount = 1
    string name
    start()
    select amount, name into :amount :first, :name:second from people where id = 2;
    IsNull(amount)                                   // => true
    String(first) + name + String(second)            // => -1Grace0
end subroutine

public subroutine test_variables_keep_what_they_are ()
    decimal{1} rounded
    any anything = 5, several[]
    long whole
    start()
    select amount, amount, name, name into :rounded, :whole, :anything, :several[2] from people where id = 3;
    rounded                                          // => decimal -3.3
    whole                                            // => -3
    anything                                         // => string Edsger
    several[2]                                       // => string Edsger
    anything = 1
    select name into :anything from people where id = :anything;
    anything                                         // => string Ada
    select name into :whole from people where id = 1;
    String(sqlca.sqlstatus) + String(whole)          // => -1-3
    anything = this
    delete from people where id = :anything;
    status()                                         // => An object or an array is no value for a database
end subroutine

public subroutine test_arrays_of_characters ()
    char few[4], all[]
    string text
    start()
    select name, name into :few, :all from people where id = 3;
    select :few || '/' || :all into :text;
    text                                             // => Edsg/Edsger
    select name into :few from people where id = 1;
    text = few
    text                                             // => Ada
    select amount, amount into :few, :all from people where id = 2;
    IsNull(few[1]) and IsNull(few[4]) and IsNull(all[1]) // => true
end subroutine
