global type remote from nonvisualobject
    stored db
    long own, items[]
end type

private subroutine define (string kind, string declaration, string body)
    execute immediate "create or replace " + kind + " " + declaration + " language plpgsql as $$ begin " + body + "; end $$" using db;
    db.messagetext                           // => ""
end subroutine

public subroutine test_results ()
    db = create stored
    sqlca = db
    @CONNECTION@
    connect;
    define("function", "add(a int, b smallint) returns int", "return a + b")
    define("function", "shown(n numeric) returns text", "return n")
    define("function", "half(n float8) returns float8", "return n / 2")
    define("function", "initial(t varchar) returns text", "return t")
    db.add(40, 2)                            // => long 42
    db.told                                  // => RPCEXECUTE add
    db.repeated("'); --é", 2)                // => '); --é'); --é
    Len(db.repeated("ab", 100000))           // => 200000
    db.shown(1)                              // => 1.00
    db.half(5)                               // => double 2.5
    db.initial("xyz") = "x"                  // => true
    long unknown
    unknown = null
    IsNull(db.add(unknown, 1))               // => true
    db.dynamic add(1.0, 2)                   // => 3
end subroutine

// What a function writes counts only with its result.
public subroutine test_results_that_do_not_fit ()
    int i
    execute immediate "create table if not exists booked (n int)" using db;
    define("function", "book(n int) returns int", "insert into booked values (n); return 32766 + n")
    for i = 1 to 2
        db.book(1)                           // => 32767
        IsNull(db.book(2))                   // => true
        db.sqlstatus                         // => -1
        select count(*) into :own from booked using db;
        own                                  // => 1
        delete from booked using db;
        db.autocommit = true
    end for
    db.autocommit = false
end subroutine

public subroutine test_outputs ()
    define("function", "divide(a int, b int, out rest int, out whole int)", "rest = a % b; whole = a / b")
    define("procedure", "grow(inout t text, inout b bytea)", "t = repeat(t, 50000); b = b || convert_to(t, 'UTF8')")
    define("procedure", "swap(inout a int, inout b int)", "select b, a into a, b")
    db.divide(17, 5, own)                    // => 3
    own                                      // => 2
    string t = "ab"
    blob b
    db.grow(t, b)
    String(Len(t)) + " " + String(Len(b))    // => 100000 100000
    items[2] = null
    db.swap(own, items[2])
    IsNull(own) and items[2] = 2             // => true

    define("procedure", "next_values(inout i smallint, inout y smallint, inout u bigint, inout l bigint, inout r real, " + "inout n numeric, inout f boolean, inout d date, inout t time, inout m timestamp)", "i = i + 1; y = y + 1; u = u + 1; l = l + 1; r = r + 1; n = n + 1; f = not f; d = d + 1; " + "t = t + '1s'; m = m + '1 day'")
    int i = -2
    byte y = 254
    ulong u = 4294967294
    longlong l = 9000000000
    real r = 0.5
    decimal n = 12345678901234567890.123
    boolean f
    date d = Date("2026-12-31")
    time clock = Time("23:59:58")
    datetime m = DateTime(d, clock)
    db.next_values(i, y, u, l, r, n, f, d, clock, m)
    i = -1 and y = 255 and u = 4294967295 and l = 9000000001 and r = 1.5 and f  // => true
    n                                        // => 12345678901234567891.123
    d = Date("2027-01-01") and clock = Time("23:59:59") and m = DateTime(d, Time("23:59:58"))  // => true
    // 256 is no byte: nothing is assigned.
    db.next_values(i, y, u, l, r, n, f, d, clock, m)
    db.sqlstatus = -1 and i = -1             // => true
end subroutine

public subroutine test_arrays ()
    define("procedure", "reverse_all(inout t text[], inout n int[])", "t = array[t[3], t[2], t[1], 'NULL']; n = n[2:]")
    define("function", "total(n int[]) returns int", "return (select sum(x) from unnest(n) x)")
    string texts[] = {'a"\,{}', "", ""}
    texts[2] = null
    items = {1, 2, 3}
    db.total(items)                          // => 6
    db.reverse_all(texts, items)
    texts[1] + "|" + texts[3] + "|" + texts[4]  // => |a"\,{}|NULL
    IsNull(texts[2])                         // => true
    UpperBound(items) = 2 and items[1] = 2   // => true
    blob none[]
    db.blobs(none)                           // fails 10
    db.objects(this)                         // fails 10
end subroutine

public subroutine test_failures_are_no_runtime_errors ()
    own = 7
    IsNull(db.divide(1, 0, own))             // => true
    db.sqlstatus = -1 and own = 7            // => true
    db.told                                  // => 22012 RPCEXECUTE divide
    db.missing()
    db.messagetext                           // => There is no procedure or function missing
    db.stops = 1
    IsNull(db.divide(1, 0, own))             // => true
    String(db.dbmscode) + " " + db.told      // => -2 RPCEXECUTE divide
    db.messagetext                           // => The SQL command is stopped by SQLPreview event.
    db.stops = 0
    db.add(1, 1) + db.sqlstatus              // => 2
end subroutine

public subroutine test_the_key_of_a_new_row ()
    execute immediate "drop table if exists orders" using db;
    execute immediate "create table orders (id int generated always as identity, item text)" using db;
    insert into orders (item) values ('tea'), ('rice') using db;
    select lastval() into :own using db;
    own                                      // => 2
    db.messagetext                           // => ""
end subroutine

public subroutine test_notices ()
    define("procedure", "remark(t text)", "raise notice '%', t")
    define("procedure", "grow(inout t text, inout b bytea)", "t = 'kept'; raise notice 'bye'")
    db.remark("hello")
    db.told                                  // => RPCEXECUTE remark: NOTICE: hello
    db.disconnects = true
    string t
    blob b
    db.grow(t, b)
    t                                        // => kept
end subroutine
