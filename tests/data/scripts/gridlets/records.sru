// Rows of Gridlets go to components as a set of records, and come back.
global type records from nonvisualobject
end type

public subroutine test_rows_go_there_and_back ()
    datastore from = create datastore
    datastore to = create datastore
    adoresultset holder = create adoresultset
    oleobject set = create oleobject
    resultset rows
    string columns = "string a~ndecimal b~nlong c~nulong d~nboolean e~ndouble f~nreal g~ndate h~ntime i~ndatetime j"
    from.Create(columns)                                // => integer 1
    from.ImportString("x~t1.25~t-7~t4000000000~t1~t0.1~t0.5~t2026-01-31~t10:11:12~t2026-01-31 10:11:12")
    from.ImportString("~t~t~t~t~t~t~t~t~t")             // => long 1
    from.GenerateResultSet_RS(rows)                     // => integer 1
    holder.GetRecordSet(set)                            // => integer -1
    holder.SetResultSet(rows)                           // => integer 1
    holder.GetRecordSet(set)                            // => integer 1

    set.recordcount                                     // => long 2
    set.fields.count                                    // => long 10
    set.fields.item("a").value                          // => string x
    set.fields.item("d").value                          // => unsignedlong 4000000000
    set.fields.item(7).value                            // => datetime 2026-01-31 00:00:00
    set.movenext()
    IsNull(set.fields.item("a").value)                  // => boolean true
    set.movenext()
    set.eof                                             // => boolean true

    to.Create(columns)                                  // => integer 1
    to.Retrieve(set)                                    // => long 2
    to.ExportJson() = from.ExportJson()                 // => boolean true
    to.GetItemStatus(1, "a", mainrows)                   // => item 0
    to.InsertRow(0)
    to.BindAdoDataTable(set)                            // => long 2
    to.Create("long a")
    to.InsertRow(0)
    to.Retrieve(set)                                    // => long -1
    to.RowCount()                                       // => long 1
end subroutine

public subroutine test_numbers_keep_their_digits ()
    datastore from = create datastore
    datastore to = create datastore
    adoresultset holder = create adoresultset
    oleobject set = create oleobject
    resultset rows
    from.Create("longlong a~ndecimal b")
    from.ImportString("9007199254740993~t12345678901234567890123456.789")
    from.ImportString("9223372036854775807~t0.1")       // => long 1
    from.GenerateResultSet_RS(rows)
    holder.SetResultSet(rows)
    holder.GetRecordSet(set)
    to.Create("longlong a~ndecimal b")
    to.Retrieve(set)                                    // => long 2
    to.ExportJson() = from.ExportJson()                 // => boolean true
    set.newobject("adodb.recordset")
    set.fields.append("a", 20)
    set.open()
    set.addnew()
    set.fields.item("a").value = 9223372036854775807
    set.fields[0] = 7
    set.fields.item("a").value                          // => longlong 7
    set.fields.item[0] = 9223372036854775807
    set.fields = "a"                                    // fails 39
    set.fields.item = "a"                               // fails 39
    set.recordcount = 7                                 // fails 39
    to.Create("longlong a")
    to.Retrieve(set)                                    // => long 1
    Pos(to.ExportJson(), "9223372036854775807") > 0     // => boolean true
end subroutine

// Else the table would no longer hold what was retrieved.
public subroutine test_numbers_keep_places_that_are_not_shown ()
    datastore from = create datastore
    datastore to = create datastore
    adoresultset holder = create adoresultset
    oleobject set = create oleobject
    resultset rows
    transaction base = create transaction
    string columns = "update sums~nretrieve~nselect a, b from sums;~nend retrieve~nlong a key~ndecimal{2} b"
    base.connecttext = ":memory:"
    connect using base;
    execute immediate "create table sums (a integer primary key, b numeric)" using base;
    execute immediate "insert into sums values (1, 1.255)" using base;
    from.Create(columns)                                // => integer 1
    from.SetTransObject(base)
    from.Retrieve()                                     // => long 1
    from.GenerateResultSet_RS(rows)
    holder.SetResultSet(rows)
    holder.GetRecordSet(set)
    to.Create(columns)
    to.SetTransObject(base)
    to.Retrieve(set)                                    // => long 1
    String(to.GetItemDecimal(1, "b"))                   // => string 1.26
    to.SetItem(1, "b", 2)
    to.Update()                                         // => integer 1
    disconnect using base;
end subroutine

public subroutine test_scripts_fill_a_set ()
    datastore to = create datastore
    adoresultset holder = create adoresultset
    oleobject set = create oleobject
    oleobject part
    set.newobject("adodb.recordset")                    // => integer 0
    set.fields.append("code", 202)
    set.fields.append("count", 3)
    set.open()
    set.addnew()
    set.fields.item("code").value = "a"
    set.fields.item("count").value = 5
    part = set.fields.item("code")
    String(part)                                        // => a
    to.Create("string code~nlong count")
    to.Retrieve(set)                                    // => long 1
    to.GetItemNumber(1, "count")                        // => 5
    holder.SetRecordSet(set)                            // => integer 1
    holder.GetRecordSet(set)                            // => integer 1
    set.recordcount                                     // => long 1
end subroutine

// A column may keep fewer places than the table.
public subroutine test_rows_of_a_set_are_found_in_the_table ()
    transaction books = create transaction
    datastore from = create datastore
    datastore to = create datastore
    adoresultset holder = create adoresultset
    oleobject set = create oleobject
    resultset rows
    string definition = "update rates~nretrieve~nselect id, rate from rates;~nend retrieve~nlong id key~ndecimal"
    books.connecttext = ":memory:"
    connect using books;
    execute immediate "create table rates (id integer primary key, rate numeric(12, 4))" using books;
    execute immediate "insert into rates values (1, 21.4095)" using books;
    from.Create(definition + " rate")
    from.SetTransObject(books)
    from.Retrieve()                                     // => long 1
    from.GenerateResultSet_RS(rows)
    holder.SetResultSet(rows)
    holder.GetRecordSet(set)
    to.Create(definition + "{2} rate")
    to.SetTransObject(books)
    to.Retrieve(set)                                    // => long 1
    to.SetItem(1, "rate", 22)
    to.Update()                                         // => integer 1
end subroutine
