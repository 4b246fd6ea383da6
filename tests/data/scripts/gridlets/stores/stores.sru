global type stores from nonvisualobject
    transaction books
    orders_store store
end type

public subroutine begin ()
    books = create transaction
    books.connecttext = ":memory:"
    connect using books;
    execute immediate "create table orders (id integer primary key, customer varchar(40), " +
                      "ordered date, amount numeric(12, 2), state varchar(1))" using books;
    insert into orders values (1, 'Ada', '2026-01-02', 12.50, 'o') using books;
    insert into orders values (2, 'Ben', null, null, 'o') using books;
    insert into orders values (3, 'Cleo', '2026-01-04', 7, 'p') using books;
    commit using books;
    store = create orders_store
    store.SetTransObject(books)
end subroutine

// As the database has them.
private function string written ()
    string found
    select group_concat(id || customer || coalesce(amount, '-'), ' ') into :found from orders using books;
    return found
end function

public subroutine test_rows_come_and_go ()
    begin()
    store.Retrieve("o")                                 // => long 2
    store.told                                          // => "start row1 row2 end2 at1 "
    store.GetItemString(1, "customer")                  // => Ada
    store.GetItemDecimal(1, "amount")                   // => decimal 12.50
    store.GetItemNumber(1, "tax")                       // => double 2.375
    store.GetItemDate(1, 3)                             // => date 2026-01-02
    store.GetItemDecimal(2, "amount")                   // => null decimal
    store.GetItemString(1, "amount")                    // => 12.50
    store.GetItemFormattedString(1, "state")            // => open
    store.Retrieve("x")                                 // => long 0
    store.GetRow()                                      // => long 0
    store.answer = 1
    store.Retrieve("o")                                 // => long -1
end subroutine

public subroutine test_a_failed_retrieval_ends_on_a_row_that_is_there ()
    begin()
    store.Retrieve("o")                                 // => long 2
    insert into orders values (4, 'Dan', null, 1, 'o'), (5, 'Eve', 'no date', 1, 'o') using books;
    store.goes_along = true
    store.told = ""
    store.Retrieve("o")                                 // => long -1
    store.GetRow()                                      // => long 2
    store.told                                          // => "start row1 row2 1to2 at2 row3 2to3 at3 error at2 "
end subroutine

public subroutine test_changes_are_written ()
    begin()
    store.Retrieve("o")
    store.SetItem(1, "amount", 20)                      // => integer 1
    store.DeleteRow(2)                                  // => integer 1
    store.InsertRow(0)                                  // => long 2
    store.GetItemDate(2, "ordered")                     // => date 2026-05-01
    store.GetItemStatus(2, 0, mainrows)                 // => item 2
    store.SetItem(2, "customer", "Dan")
    store.ModifiedCount()                               // => long 2
    store.DeletedCount()                                // => long 1
    store.told = ""
    store.Update()                                      // => integer 1
    store.told                                          // => "written111 "
    store.GetItemNumber(2, "id")                        // => double 4
    store.ModifiedCount()                               // => long 0
    written()                                           // => 1Ada20 3Cleo7 4Dan-
    rollback using books;
    written()                                           // => 1Ada12.5 2Ben- 3Cleo7
end subroutine

// What a select adds to the rows of its table has no source there.
public subroutine test_added_columns_are_not_written ()
    string mistakes
    begin()
    datastore joined = create datastore
    string definition = "update orders~nretrieve~nselect id, customer, (select count(*) from orders) from orders;~n"
    definition += "end retrieve~nlong id key~nstring customer~nlong many source ''"
    joined.Create(definition, mistakes)                 // => integer 1
    joined.SetTransObject(books)
    joined.Retrieve()                                   // => long 3
    joined.SetItem(1, "customer", "Eve")
    joined.SetItem(1, "many", 9)
    joined.DeleteRow(2)
    joined.SetItem(joined.InsertRow(0), "many", 9)
    joined.SetItem(3, "id", 4)
    joined.SetItem(3, "customer", "Dan")
    joined.Update()                                     // => integer 1
    written()                                           // => 1Eve12.5 3Cleo7 4Dan-
    joined.ReselectRow(1)                               // => integer 1
    joined.GetItemNumber(1, "many")                     // => double 9
end subroutine

// A definition may come from outside of the program, so its texts must not use up the memory.
public subroutine test_computed_texts_have_a_limit ()
    string mistakes
    datastore made = create datastore
    made.Create("long id~ncomputed much = fill('x', id)", mistakes)  // => integer 1
    made.InsertRow(0)
    made.SetItem(1, "id", 3)
    made.GetItemString(1, "much")                       // => xxx
    made.SetItem(1, "id", 2000000)
    made.GetItemString(1, "much")                       // => null string
end subroutine

public subroutine test_functions_compute_as_in_scripts ()
    string mistakes
    datastore made = create datastore
    string definition = ("string name~ndecimal amount~ndate day~nlong pieces~ncomputed place = Pos(name, 'a', 3)~n" +
                        "computed part = Upper(Mid(name, 2, 3)) + Left(name, pieces)~n" +
                        "computed near = Round(amount, 1)~ncomputed root = Sqrt(pieces + 7)~n" +
                        "computed next = String(RelativeDate(day, pieces), 'd.m.yyyy') + String(amount)~n" +
                        "computed none = IsNull(name)")
    made.Create(definition, mistakes)                   // => integer 1
    made.ImportString("Barbara~t12.345~t2026-02-27~t2~n")  // => long 1
    made.InsertRow(0)                                   // => long 2
    made.GetItemNumber(1, "place")                      // => double 5
    made.GetItemString(1, "part")                       // => ARBBa
    made.GetItemNumber(1, "near")                       // => double 12.3
    made.GetItemNumber(1, "root")                       // => double 3
    made.GetItemString(1, "next")                       // => 1.3.202612.345
    made.GetItemNumber(1, "none")                       // => double 0
    made.GetItemNumber(2, "place")                      // => null double
    made.GetItemString(2, "part")                       // => null string
    made.GetItemNumber(2, "near")                       // => null double
    made.GetItemString(2, "next")                       // => null string
    made.GetItemNumber(2, "none")                       // => double 1
end subroutine

public subroutine test_what_others_have_changed_is_not_overwritten ()
    begin()
    store.Retrieve("o")
    store.SetItem(1, "amount", 20)
    update orders set amount = 13 where id = 1 using books;
    store.told = ""
    store.Update()                                      // => integer -1
    store.told                                          // => "error "
    long row
    int where
    store.GetUpdateStatus(row, where)                   // => integer 1
    row                                                 // => long 1
    written()                                           // => 1Ada13 2Ben- 3Cleo7
    store.ReselectRow(1)                                // => integer 1
    store.GetItemNumber(1, "amount")                    // => double 13
    disconnect using books;
    store.Retrieve("o")                                 // => long -1
    store.DBErrorMessage()                              // => There is no connection to a database
    connect using books;
    execute immediate "create table orders (id integer primary key, customer text, ordered date, " +
                      "amount numeric(12, 2), state text)" using books;
    store.Retrieve("o")                                 // => long 0
end subroutine

public subroutine test_an_error_of_a_function_is_that_of_its_item ()
    string mistakes
    datastore boxes = create datastore
    boxes.Create("long pieces~ncomputed rest = Mod(12, pieces)~ncomputed waits = patient(pieces)~ncomputed asks = curious(pieces)", mistakes)  // => integer 1
    boxes.ImportString("0~n5~n")                        // => long 2
    boxes.GetItemNumber(1, "rest")                      // => null double
    boxes.GetItemNumber(2, "rest")                      // => double 2
    boxes.GetItemNumber(2, "waits")                     // => null double
    boxes.GetItemNumber(2, "asks")                      // => null double
    boxes.SetFilter("Log(pieces) > 0")                  // => integer 1
    boxes.Filter()                                      // => integer 1
    boxes.RowCount()                                    // => long 1
end subroutine

public subroutine test_texts_have_the_names_that_a_column_offers ()
    string mistakes
    begin()
    datastore bills = create datastore
    bills.Create("long owner child 'owners'~nboolean paid", mistakes)  // => integer 1
    bills.SetTransObject(books)
    bills.ImportString(savecsv, "2,TRUE~n1,false~n")    // => long 2
    bills.GetItemNumber(1, "paid")                      // => double 1
    bills.GetItemDecimal(1, "paid")                     // => decimal 1
    seen_in(bills)                                      // => Ben,1;Ada,0;
    datastore others = create datastore                 // without a transaction of their own
    others.Create("long owner child 'owners'~nboolean paid", mistakes)  // => integer 1
    bills.ShareData(others)                             // => integer 1
    seen_in(others)                                     // => Ben,1;Ada,0;
    others.Update()                                     // => integer -1
end subroutine

private function string seen_in (datastore shown)
    string written
    shown.SaveAsFormattedText("shown.txt", 2, ",", "", ";")  // => integer 1
    int file = FileOpen("shown.txt")
    FileRead(file, written)
    FileClose(file)
    return written
end function

public subroutine test_a_missing_definition_is_named ()
    string told
    datastore wrong = create datastore
    try
        wrong.gridletname = "nobody"
        wrong.RowCount()
    catch (runtimeerror missing)
        told = missing.text
    end try
    Pos(told, "does not exist: nobody") > 0             // => boolean true
end subroutine

public subroutine test_wrong_conditions_are_told ()
    begin()
    store.SetFilter("customr = 'Ada'")                  // => integer -1
    store.GetMessageText()                              // => customr is no column, and nothing else that this Gridlet has
    store.Find("amount > 'x'", 1, 9)                    // => long -1
    store.GetMessageText()                              // => "> is not possible between decimal and string"
    store.SetSort("customer downwards")                 // => integer -1
    Pos(store.GetMessageText(), "customer downwards") > 0   // => boolean true
end subroutine

public subroutine test_groups_without_a_value_close_alone ()
    string mistakes
    datastore towns = create datastore
    towns.Create("string town~nlong id~ngroup town", mistakes)  // => integer 1
    towns.ImportString(savecsv, ",1~nBern,2~n")         // => long 2
    towns.SetItem(2, "town", "")
    towns.Collapse(1, 1)                                // => long 1
    towns.IsExpanded(2, 1)                              // => boolean true
end subroutine

public subroutine test_copies_get_keys_of_their_own ()
    begin()
    store.Retrieve("o")
    store.RowsCopy(1, 1, mainrows, store, 1, mainrows)  // => integer 1
    store.GetItemNumber(1, "id")                        // => null double
    store.Update()                                      // => integer 1
    written()                                           // => 1Ada12.5 2Ben- 3Cleo7 4Ada12.5
end subroutine

public subroutine test_imports_tell_what_is_wrong ()
    begin()
    store.ImportString(savecsv, "id,customer~n7,Eve~n12.7,Dan~n")   // => long -1
    store.GetMessageText()                              // => Row 3: id takes a whole number, not 12.7
    store.ImportString(savecsv, "id,customer~n7,Eve~n,~n12,Dan~n,~n")   // => long 4
    store.GetMessageText()                              // => ""
    store.Update()                                      // => integer 1
    written()                                           // => 1Ada12.5 2Ben- 3Cleo7 7Eve- 12Dan-
    store.ImportFile("nothing.csv")                     // => long -1
    store.GetMessageText()                              // => nothing.csv can't be read
    byte latin[] = {99, 117, 115, 116, 111, 109, 101, 114, 10, 74, 111, 115, 233}
    int file = FileOpen("latin.csv", filestream, filewrite)
    FileWriteEx(file, Blob(latin))
    FileClose(file)
    store.ImportFile("latin.csv")                       // => long 1
    store.GetItemString(store.RowCount(), "customer")   // => José
end subroutine

// As an assignment to a variable of the column's type.
public subroutine test_items_are_turned_into_the_type_of_their_column ()
    begin()
    store.Retrieve("o")
    store.SetItem(1, "id", 7.9)                         // => integer 1
    store.GetItemNumber(1, "id")                        // => double 7
    store.SetItem(1, "ordered", DateTime(Date(2026, 3, 4), Time(5, 6, 7)))   // => integer 1
    store.GetItemDate(1, "ordered")                     // => date 2026-03-04
end subroutine

public subroutine test_events_refuse ()
    begin()
    store.Retrieve("o")
    store.told = ""
    store.SetRow(2)                                     // => integer 1
    store.answer = 9
    store.SetRow(1)                                     // => integer -1
    store.GetRow()                                      // => long 2
    store.SetColumn("amount")                           // => integer 1
    store.told                                          // => "1to2 at2 2to1 amount "
end subroutine

public subroutine test_definitions ()
    datastore other = create datastore
    string mistakes
    other.Create("long id~nstring name", mistakes)      // => integer 1
    other.InsertRow(0)                                  // => long 1
    other.Create("long", mistakes)                      // => integer -1
    mistakes                                            // => Line 1: The name of a column expected before the end
    other.RowCount()                                    // => long 1
    other.gridletname = "orders"
    other.RowCount()                                    // => long 0
    other.GetSQLSelect()                                // => select id, customer, ordered, amount, state from orders where state = :state order by id
    other.gridletname = "nothing"                       // fails 17
    begin()
    other.Create(books.SyntaxFromSQL("select id, amount from orders", "style form", mistakes))  // => integer 1
    mistakes                                            // => ""
    other.Describe("id")                                // => long id key generated
    books.SyntaxFromSQL("select nothing from orders", "", mistakes)  // => ""
    Len(mistakes) > 0                                   // => boolean true
end subroutine

public subroutine test_results_carry_all_types ()
    datastore from = create datastore
    datastore to = create datastore
    resultset result, none
    from.Create("string a~ndecimal b~nlonglong c~nlong d~nulong e~nboolean f~ndouble g~nreal h~ndate i~ntime j~ndatetime k")
    from.ImportString("x~t1.25~t9007199254740993~t-7~t4000000000~t1~t0.1~t0.5~t2026-01-31~t10:11:12~t2026-01-31 10:11:12.5")
    from.ImportString("~t~t~t~t~t~t~t~t~t~t")           // => long 1
    from.GenerateResultSet_RS(result)                   // => integer 1
    to.CreateGTFromRS(none)                             // => integer -1
    to.CreateGTFromRS(result)                           // => integer 1
    to.ExportJson() = from.ExportJson()                 // => boolean true
    to.Describe("b") + to.Describe("k")                 // => decimal bdatetime k
end subroutine

public subroutine test_endless_numbers_are_read_back ()
    datastore from = create datastore
    datastore to = create datastore
    double endless = 1e308
    endless = endless * 10
    from.Create("double size")                          // => integer 1
    to.Create("double size")                            // => integer 1
    from.InsertRow(0)
    from.SetItem(1, "size", -endless)                   // => integer 1
    from.SaveAs("sizes.txt", savetext, false)           // => integer 1
    to.ImportFile("sizes.txt")                          // => long 1
    to.GetItemNumber(1, "size") = -endless              // => boolean true
end subroutine

public subroutine test_children_and_copies ()
    datastore holder = create datastore
    datastore other = create datastore
    gridletchild offered
    resultset result
    holder.Create("string state child 'states'~nlong id")   // => integer 1
    holder.GetChild("state", offered)                   // => integer 1
    offered.InsertRow(0)
    offered.SetItem(1, "code", "x")
    offered.SetItem(1, "name", "Express")
    holder.InsertRow(0)
    holder.SetItem(1, 1, "x")
    holder.GetItemFormattedString(1, 1)                 // => Express
    holder.GetChild("id", offered)                      // => integer -1
    holder.GenerateResultSet_RS(result)                 // => integer 1
    holder.Reset()
    other.CreateGTFromRS(result)                        // => integer 1
    other.GetItemString(1, "state")                     // => x
    destroy holder
    offered.RowCount()                                  // => long 0
end subroutine

public subroutine test_what_a_column_offers_is_written_as_all_else ()
    datastore holder = create datastore
    gridletchild offered
    holder.Create("string kind child 'rates'")          // => integer 1
    holder.GetChild("kind", offered)                    // => integer 1
    offered.InsertRow(0)
    offered.SetItem(1, "code", "x")
    offered.SetItem(1, "rate", 2.5)
    holder.InsertRow(0)
    holder.SetItem(1, 1, "x")
    holder.GetItemFormattedString(1, 1)                 // => 2.50
    holder.SetCultureFormat("de-DE")                    // => integer 1
    holder.GetItemFormattedString(1, 1)                 // => "2,50"
end subroutine

public subroutine test_states_find_their_entry ()
    blob state
    datastore other = create datastore
    begin()
    store.Retrieve("o")
    store.GetFullState(state) > 0                       // => boolean true
    other.SetFullState(state)                           // => integer 1
    other.RowCount()                                    // => long 2
    other.GetSQLSelect() = store.GetSQLSelect()         // => boolean true
    other.SetTransObject(books)
    other.Retrieve("p")                                 // => long 1
    store.SaveAs("orders.hvr", savereport, true)        // => integer 1
    other.gridletname = "orders.hvr"
    other.RowCount()                                    // => long 2
    FileDelete("orders.hvr")                            // => boolean true
end subroutine

private subroutine type_everywhere (string typed)
    store.Retrieve("o")
    store.SetFilter(typed)
    store.Filter()
    store.SetSort(typed)
    store.Sort()
    store.Find(typed, 1, 9)
    store.SetValidate("amount", typed)
    store.Modify("amount check " + typed)
    store.Modify("tax value " + typed)
    store.Modify("gridlet filter " + typed)
    store.GetItemString(1, "tax")
    store.SetText(typed)
    store.AcceptText()
    store.Reset()
    store.SetFilter("")
    store.SetSort("")
    store.Retrieve(typed)
end subroutine

public subroutine test_typed_texts_run_nothing ()
    begin()
    store.SaveAs("kept.txt", savetext, true)            // => integer 1
    type_everywhere("o'; delete from orders; --")
    type_everywhere("x' or '1' = '1")
    store.RowCount()                                    // => long 0
    type_everywhere("FileDelete('kept.txt')")
    type_everywhere("1 = 1 or FileDelete('kept.txt') = true")
    type_everywhere("Len(String(Run('rm kept.txt'))) > 0")
    type_everywhere("LibraryDelete('kept.txt') = 1")
    store.Retrieve("o")                                 // => long 2
    store.SetItem(1, "customer", "'); drop table orders; --")
    store.Update()                                      // => integer 1
    written()                                           // => 1'); drop table orders; --12.5 2Ben- 3Cleo7
    FileDelete("kept.txt")                              // => boolean true
end subroutine
