// The text that is being edited, and rows on their way to other programs.
global type editing from nonvisualobject
    people_store store
end type

private subroutine begin ()
    store = create people_store
    store.InsertRow(0)
    store.InsertRow(0)
    store.SetItem(1, "id", 1)
    store.SetItem(2, "id", 2)
    store.told = ""
end subroutine

private function string typed (string column_name, string text)
    store.SetColumn(column_name)
    store.told = ""
    store.SetText(text)
    return String(store.AcceptText()) + " " + store.told
end function

public subroutine test_typed_texts_are_checked ()
    begin()
    store.AcceptText()                                  // => integer 1
    typed("amount", "12.345")                           // => "1 change amount 12.345 12.345;"
    store.GetItemDecimal(1, "amount")                   // => decimal 12.35
    typed("amount", "much")                             // => "-1 error amount much;"
    store.GetText()                                     // => much
    store.GetMessageText()                              // => Amount takes a number, not much
    store.SetCultureFormat("de-DE")                     // => integer 1
    store.AcceptText()                                  // => integer -1
    store.GetMessageText()                              // => Amount takes a number, such as 12.50, not much
    store.SetCultureFormat("")                          // => integer 1
    store.AcceptText()                                  // => integer -1
    store.SetRow(2)                                     // => integer -1
    store.Update()                                      // => integer -1
    store.DBErrorMessage()                              // => Amount takes a number, not much
    store.SetText("")
    typed("id", "3.5")                                  // => "-1 error id 3.5;"
    store.GetMessageText()                              // => Id takes a whole number, not 3.5
    typed("id", "1.0e1")                                // => "1 change id 1.0e1 1.0e1;"
    store.GetItemNumber(1, "id")                        // => double 10
end subroutine

public subroutine test_dates_are_asked_for_as_they_are_typed ()
    begin()
    store.Create("date due format 'dd.mm.yyyy'")        // => integer 1
    store.InsertRow(0)
    typed("due", "31.02.2026")                          // => "-1 error due 31.02.2026;"
    store.GetMessageText()                              // => Due takes a date, such as 31.12.2026, not 31.02.2026
end subroutine

public subroutine test_columns_without_a_check_tell_what_they_need ()
    begin()
    store.Create("string{5} nom required tell 'Le nom manque.'~ndate le tell 'Une date !'")  // => integer 1
    store.InsertRow(0)
    typed("nom", "")                                    // => "-1 error nom ;"
    store.GetMessageText()                              // => Le nom manque.
    typed("nom", "Ada")                                 // => "1 change nom Ada Ada;"
    typed("le", "demain")                               // => "-1 error le demain;"
    store.GetMessageText()                              // => Une date !
end subroutine

public subroutine test_an_emptied_item_needs_no_check ()
    begin()
    store.Create("string{5} zip check Len(zip) = 5")    // => integer 1
    store.InsertRow(0)
    typed("zip", "12")                                  // => "-1 error zip 12;"
    typed("zip", "")                                    // => "1 change zip  ;"
end subroutine

public subroutine test_dates_are_read_as_in_the_country ()
    datastore bills = create datastore
    begin()
    store.Create("date due")                            // => integer 1
    store.InsertRow(0)
    store.SetCultureFormat("fr-FR")                     // => integer 1
    typed("due", "05/03/2026")                          // => "1 change due 2026-03-05 2026-03-05;"
    typed("due", "12/31/2026")                          // => "-1 error due 12/31/2026;"
    store.GetMessageText()                              // => Due takes a date, such as 31/12/2026, not 12/31/2026
    bills.Create("date due~ndatetime paid")             // => integer 1
    bills.SetCultureFormat("en-GB")                     // => integer 1
    bills.ImportString("05/03/2026~t5-3-26 14:07")      // => long 1
    bills.ImportString("12/31/2026")                    // => long -1
    bills.SetCultureFormat("en-US")                     // => integer 1
    bills.ImportString("05/03/2026~t12/31/2026")        // => long 1
    bills.ExportJson()                                  // => [{"due":"2026-03-05","paid":"2026-03-05 14:07:00"},{"due":"2026-05-03","paid":"2026-12-31 00:00:00"}]
end subroutine

public subroutine test_spreadsheets_read_the_numbers_of_formatted_texts ()
    string written
    datastore bills = create datastore
    bills.Create("decimal{2} amount format '#,##0.00'~nstring name")  // => integer 1
    bills.ImportString("1234567.5~tNo. 1" + Char(160) + "234")        // => long 1
    bills.SetCultureFormat("de-DE")                     // => integer 1
    bills.SaveAsFormattedText("bills.txt", 2, ";", "", "/")           // => integer 1
    int file = FileOpen("bills.txt")
    FileRead(file, written)
    FileClose(file)
    written = "1234567,50;No. 1" + Char(160) + "234/"   // => boolean true
    bills.SetCultureFormat("en-US")                     // => integer 1
    bills.SaveAsFormattedText("bills.txt", 2, ";", "", "/")           // => integer 1
    file = FileOpen("bills.txt")
    FileRead(file, written)
    FileClose(file)
    Left(written, 13)                                   // => "1,234,567.50;"
end subroutine

public subroutine test_what_was_typed_counts_before_rows_move ()
    begin()
    store.SetColumn("amount")
    store.SetText("5")
    store.SetFilter("IsNull(amount)")
    store.Filter()                                      // => integer 1
    store.FilteredCount()                               // => long 1
    store.GetItemDecimal(1, "amount", filteredrows)     // => decimal 5.00
    store.SetText("7")
    store.SetFilter("")
    store.Filter()                                      // => integer 1
    store.SetSort("amount desc")
    store.Sort()                                        // => integer 1
    store.GetItemNumber(1, "id")                        // => double 2
    store.SetText("much")
    store.Sort()                                        // => integer -1
    store.GetText()                                     // => much
end subroutine

public subroutine test_rows_out_of_sight_keep_what_was_typed ()
    begin()
    store.hides = "id = 2"
    typed("amount", "5")                                // => "1 change amount 5 5;"
    store.GetItemDecimal(1, "amount", filteredrows)     // => decimal 5.00
end subroutine

public subroutine test_scripts_set_another_value_than_was_typed ()
    begin()
    store.instead = 7
    typed("amount", "5")                                // => "1 change amount 5 5;"
    store.GetItemDecimal(1, "amount")                   // => decimal 7.00
end subroutine

public subroutine test_all_who_share_rows_take_what_was_typed ()
    begin()
    people_store other
    string state
    other = create people_store
    store.ShareData(other)                              // => integer 1
    store.SetColumn("amount")
    store.SetText("5")
    other.SetFilter("IsNull(amount)")
    other.Filter()                                      // => integer 1
    store.told                                          // => "change amount 5 5;"
    other.GetItemDecimal(1, "amount", filteredrows)     // => decimal 5.00
    store.GetRow()                                      // => long 1
    store.SetText("much")
    other.Sort()                                        // => integer -1
    other.Update()                                      // => integer -1
    other.DBErrorMessage()                              // => Amount takes a number, not much
    other.ExportRowAsJSON(1)                            // => {"id":2,"name":null,"amount":null,"born":null,"state":null}
    store.GetText()                                     // => much
    store.SetText("7")
    other.ExportRowAsJSON(1)                            // => {"id":2,"name":null,"amount":7.00,"born":null,"state":null}
    other.told                                          // => ""
end subroutine

public subroutine test_mistakes_are_told ()
    begin()
    typed("amount", "-1")                               // => "-1 error amount -1;"
    store.SetText("")
    store.AcceptText()                                  // => integer 1
    store.GetItemDecimal(1, "amount")                   // => null decimal
    typed("name", "")                                   // => "-1 error name ;"
    store.SetText("too long")
    store.AcceptText()                                  // => integer -1
    store.error_answer = 2                              // takes the old value back
    store.AcceptText()                                  // => integer 1
    store.GetItemString(1, "name")                      // => null string
    store.error_answer = 1                              // says it in another way
    typed("born", "soon")                               // => "-1 error born soon;"
    store.SetText("2001-02-03")
    store.AcceptText()                                  // => integer 1
    store.GetItemDate(1, "born")                        // => date 2001-02-03
    typed("state", "paid")                              // => "1 change state p p;"
    store.GetItemString(1, "state")                     // => p
    store.GetText()                                     // => paid
    store.change_answer = 1
    typed("state", "open")                              // => "-1 change state o o;"
    store.GetText()                                     // => open
    store.change_answer = 2
    store.AcceptText()                                  // => integer 1
    store.GetText()                                     // => paid
    store.change_answer = 0
    store.error_answer = 0
    typed("amount", "much")                             // => "-1 error amount much;"
    store.DeleteRow(1)
    store.GetText()                                     // => ""
end subroutine

public subroutine test_states_travel ()
    begin()
    store.ResetUpdate()
    store.SetItem(1, "name", "Ada")
    blob state
    string as_text
    store.GetFullState(state) > 0                       // => boolean true
    datastore other
    other = create datastore
    other.SetFullState(state)                           // => integer 1
    other.RowCount()                                    // => long 2
    other.GetItemString(1, "name")                      // => Ada
    other.GetItemStatus(1, "name", mainrows)            // => item 1
    other.GetSQLSelect()                                // => ""
    store.SetItem(2, "name", "Ben")
    store.GetChanges(as_text) > 0                       // => boolean true
    Left(as_text, 6)                                    // => OVBLOB
    other.SetChanges(as_text)                           // => integer 1
    other.GetItemString(2, "name")                      // => Ben
    other.ModifiedCount()                               // => long 2
    other.SetChanges("OVBLOB12")                        // => integer -1
    other.SetFullState("anything")                      // => integer -5
    other.RowCount()                                    // => long 2
end subroutine

public subroutine test_rows_become_texts ()
    begin()
    store.SetItem(1, "name", "A,b")
    store.ExportJson()                                  // => [{"id":1,"name":"A,b","amount":null,"born":null,"state":null},{"id":2,"name":null,"amount":null,"born":null,"state":null}]
    store.ExportJson(mainrows, 2, 2, 1, 1)              // => [{"id":2}]
    store.ExportJson(mainrows, 2, 2, 1, 1, true)        // => {"main":[{"status":3,"values":{"id":2}}]}
    store.ExportRowAsJson(1)                            // => {"id":1,"name":"A,b","amount":null,"born":null,"state":null}
    store.ImportString("3~tCleo~t1.5~n4~tDan~n")        // => long 2
    store.ImportString(savecsv, '5,"E,v"')              // => long 1
    store.GetItemString(5, "name")                      // => E,v
    store.ImportString("x~tCleo~n")                     // => long -1
    store.ImportString("6~tOne~n7~tTwo~n8~tTri~n", 2, 2)    // => long 1
    store.GetItemNumber(6, "id")                        // => double 7
    string mistake
    store.ImportJson('[{"id":8},{"id":"x"}]', mistake)  // => long -1
    mistake                                             // => A value does not fit column id in row 2
    store.ImportJsonByKey('[{"NAME":"Fay","id":8}]')    // => long 1
    store.GetItemString(7, "name")                      // => Fay
    store.ImportRowFromJson('{"name":"Gil"}', 7)        // => long 1
    store.GetItemString(7, "name")                      // => Gil
    store.RowCount()                                    // => long 7
end subroutine

public subroutine test_all_changes_travel ()
    people_store other
    string mistake
    begin()
    store.ResetUpdate()
    store.SetItem(1, "name", "Ada")
    store.SetFilter("id = 2")
    store.Filter()
    store.DeleteRow(1)
    store.ExportJson(true, false)                       // => [{"id":1,"name":"Ada","amount":null,"born":null,"state":null}]
    other = create people_store
    other.ImportJson(store.ExportJson(true, true), mistake)  // => long 2
    String(other.RowCount()) + String(other.FilteredCount()) + String(other.DeletedCount())  // => 011
    other.GetItemString(1, "name", filteredrows)        // => Ada
end subroutine

public subroutine test_rows_travel_in_packages ()
    jsonpackage package
    datastore empty
    people_store other
    string mistake
    begin()
    package = create jsonpackage
    empty = create datastore
    other = create people_store
    package.SetValueByGridlet("part", store, mainrows, 2, 2, 1, 1)  // => long 1
    package.GetValue("part")                            // => [{"id":2}]
    package.SetValueByGridlet("all", store)             // => long 1
    package.GetValue("all") = store.ExportJson()        // => boolean true
    package.SetValue("changed", store)                  // => integer 1
    package.GetValue("changed") = store.ExportJson(true, true)      // => boolean true
    package.SetValue("all", store, false)               // => integer 1
    package.GetValue("all") = store.ExportJson()        // => boolean true
    package.SetValue("none", empty)                     // => integer -1
    package.SetValueByGridlet("none", package)          // => long -1
    package.KeyCount()                                  // => long 3
    package.GetValueToGridlet("all", other)             // => long 2
    other.GetItemStatus(1, 0, mainrows) = itemunchanged // => boolean true
    package.GetValueToGridlet("part", other, false)     // => long 1
    other.GetItemStatus(3, 0, mainrows) = itemnewchanged // => boolean true
    package.GetValueToGridlet("changed", other, mistake)    // => long 2
    other.GetItemStatus(4, 0, mainrows) = itemnewchanged // => boolean true
    package.GetValueToGridlet("all", other, deletedrows, 2) // => long 1
    other.RowCount() * 10 + other.DeletedCount()        // => long 51
    package.LoadString('{"rows":{"id":1},"bad":[{"id":"x"}]}')
    package.GetValueToGridlet("bad", other, mistake)    // => long -1
    mistake                                             // => A value does not fit column id in row 1
    package.GetValueToGridlet("rows", other, mistake)   // => long -1
    package.GetValueToGridlet("none", other, mistake)   // => long -1
    mistake                                             // => There is no such key
    other.RowCount()                                    // => long 5
end subroutine

public subroutine test_rows_lie_in_files ()
    begin()
    store.SetItem(1, "name", "Ä")
    savetype types[] = {savetext, savecsv, savexml, savereport}
    long i
    string found
    for i = 1 to UpperBound(types)
        found += String(store.SaveAs("gridlet_test.rows", types[i], true))
        people_store other
        other = create people_store
        found += String(other.ImportFile(types[i], "gridlet_test.rows")) + other.GetItemString(1, "name") + " "
    end for
    FileDelete("gridlet_test.rows")
    found                                               // => "12Ä 12Ä 12Ä 12Ä "
    store.SaveAs("no/such/folder/file", savecsv, true)  // => integer -1
    store.ImportFile("nowhere.txt")                     // => long -1
end subroutine
