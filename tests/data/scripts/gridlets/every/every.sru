// Every function of Gridlets, with usual values, null, 0 and beyond the end.
global type every from nonvisualobject
    datastore store     // the same as a child: tests/scripts/gridlets.cpp
    datastore holder
    datastore bare
    long none
    string nothing
end type

public subroutine begin ()
    holder = create datastore
    bare = create datastore
    holder.Create("long number child 'offered'")
    store = create datastore
    SetNull(none)
    SetNull(nothing)
    string definition = ("long id key~nstring name required values 'a' = 'Ada'~ndate day format 'd.m.yy'~n" +
                        "computed twice = id * 2~ngroup name~nheader name 20~nname x 4~nend header~n" +
                        "detail~nid~nend detail")
    store.Create(definition)                            // => integer 1
    store.InsertRow(0)                                  // => long 1
    store.InsertRow(0)                                  // => long 2
    store.InsertRow(1)                                  // => long 1
    store.SetItem(1, 1, 3)                              // => integer 1
    store.SetItem(2, "id", 1)                           // => integer 1
    store.SetItem(3, "ID", 2)                           // => integer 1
end subroutine

public subroutine test_moving ()
    begin()
    store.ScrollToRow(3)                                // => long 3
    store.ScrollPriorRow()                              // => long 2
    store.ScrollNextPage()                              // => long 3
    store.ScrollNextRow()                               // => long 3
    store.ScrollPriorPage()                             // => long 2
    store.ScrollToRow(-5)                               // => long 1
    store.ScrollToRow(none)                             // => null long
    store.GetRow()                                      // => long 1
    store.GetClickedRow()                               // => long 0
    store.GetClickedColumn()                            // => integer 0
    store.GetObjectAtPointer()                          // => ""
    store.GetBandAtPointer()                            // => ""
    store.SetRowFocusIndicator(1)                       // => integer 1
end subroutine

public subroutine test_rows ()
    begin()
    store.RowCount()                                    // => long 3
    store.GetRow()                                      // => long 2
    store.SetRow(3)                                     // => integer 1
    store.SetRow(4)                                     // => integer -1
    store.SetRow(0)                                     // => integer -1
    store.SetRow(none)                                  // => null integer
    store.InsertRow(none)                               // => null long
    store.InsertRow(9)                                  // => long 4
    store.DeleteRow(9)                                  // => integer -1
    store.DeleteRow(0)                                  // => integer 1
    store.DeletedCount()                                // => long 0
    store.GetRow()                                      // => long 3
    store.SelectRow(0, true)                            // => integer 1
    store.SelectRow(1, false)                           // => integer 1
    store.SelectRow(7, true)                            // => integer -1
    store.GetSelectedRow(0)                             // => long 2
    store.GetSelectedRow(3)                             // => long 0
    store.IsSelected(2)                                 // => boolean true
    store.IsSelected(1)                                 // => boolean false
    store.IsSelected(none)                              // => null boolean
    store.GetRowId(1)                                   // => long 3
    store.GetRowFromId(3)                               // => long 1
    store.GetRowFromId(99)                              // => long 0
    store.GetRowId(none)                                // => long 0
    store.Reset()                                       // => integer 1
    store.GetRow()                                      // => long 0
end subroutine

public subroutine test_items ()
    begin()
    store.GetItemNumber(1, "id")                        // => double 3
    store.GetItemDecimal(1, "id")                       // => decimal 3
    store.GetItemNumber(1, "twice")                     // => double 6
    store.GetItemString(1, "id")                        // => 3
    store.GetItemString(1, "name")                      // => null string
    store.GetItemNumber(none, "id")                     // => null double
    store.GetItemNumber(9, "id")                        // => error 6
    store.GetItemNumber(1, "nobody")                    // => error 6
    string told
    try
        store.GetItemString(1, "nmae")
    catch (runtimeerror e)
        told = e.text
    end try
    Pos(told, "specified: nmae at line ") > 0           // => true
    store.GetItemNumber(1, 9)                           // => error 6
    store.GetItemDate(1, "id")                          // => error 12
    store.GetItemFormattedString(1, "id")               // => error 12
    store.SetItem(1, "name", "a")                       // => integer 1
    store.GetItemFormattedString(1, "name")             // => Ada
    store.GetItemUnformattedString(1, "name")           // => a
    store.SetItem(1, "name", 5)                         // => integer -1
    store.SetItem(1, "id", "5")                         // => integer -1
    store.SetItem(1, "twice", 5)                        // => integer -1
    store.SetItem(1, "id", none)                        // => integer 1
    store.GetItemNumber(1, "twice")                     // => null double
    store.SetItem(9, "id", 5)                           // => integer -1
    store.SetItem(1, "day", Today())                    // => integer 1
    store.GetItemDate(1, "day") = Today()               // => boolean true
    store.Modify("name edit mask format '!!-^#'")       // => ""
    store.SetItem(1, "name", "ABc2")
    store.GetItemFormattedString(1, "name")             // => AB-c2
    store.SetCultureFormat("de-DE")                     // => integer 1
    store.SetCultureFormat("nowhere")                   // => integer -1
    store.SetCultureFormat("")                          // => integer 1
    store.SetCultureFormat(nothing)                     // => null integer
end subroutine

public subroutine test_statuses ()
    begin()
    store.GetItemStatus(1, 0, mainrows)                 // => item 3
    store.GetItemStatus(1, "id", mainrows)              // => item 1
    store.GetItemStatus(9, 0, mainrows)                 // => null
    store.SetItemStatus(1, 0, mainrows, itemunchanged)  // => integer 1
    store.GetNextModified(0, mainrows)                  // => long 2
    store.GetNextModified(3, mainrows)                  // => long 0
    store.ModifiedCount()                               // => long 2
    store.ResetUpdate()                                 // => integer 1
    store.ModifiedCount()                               // => long 0
    store.DeleteRow(1)
    store.DeletedCount()                                // => long 1
    long row = 0
    int column = 0
    string name
    store.FindRequired(mainrows, row, column, name, 0)  // => integer 1
    String(row) + name                                  // => 1name
    column += 1
    store.FindRequired(mainrows, row, column, name, 0)  // => integer 1
    row                                                 // => long 2
    store.FindRequired(mainrows, row, column, name, 1)  // => integer 1
    row                                                 // => long 0
end subroutine

public subroutine test_order ()
    begin()
    store.SetSort("id desc")                            // => integer 1
    store.Sort()                                        // => integer 1
    store.GetItemNumber(1, 1)                           // => double 3
    store.GetItemNumber(3, 1)                           // => double 1
    store.SetSort("nobody")                             // => integer -1
    store.SetFilter("id > 1")                           // => integer 1
    store.Filter()                                      // => integer 1
    store.RowCount()                                    // => long 2
    store.FilteredCount()                               // => long 1
    store.Find("id = 2", 1, 2)                          // => long 2
    store.Find("id = 9", 1, 2)                          // => long 0
    store.Find("id = ", 1, 2)                           // => long -1
    store.Find(nothing, 1, 2)                           // => null long
    store.SetFilter("id")                               // => integer -1
    store.SetFilter(nothing)                            // => integer 1
    store.Filter()
    store.RowCount()                                    // => long 3
    store.FindGroupChange(1, 1)                         // => long 1
    store.FindGroupChange(2, 1)                         // => long 0
    store.GroupCalc()                                   // => integer 1
end subroutine

public subroutine test_columns ()
    begin()
    store.GetColumn()                                   // => integer 1
    store.SetColumn("day")                              // => integer 1
    store.GetColumnName()                               // => day
    store.SetColumn(9)                                  // => integer -1
    store.GetFormat("day")                              // => d.m.yy
    store.SetFormat("day", "yyyy")                      // => integer 1
    store.Describe("day format")                        // => yyyy
    store.Describe("nobody")                            // => ""
    store.Modify("day format 'm' label 'When'")         // => ""
    store.GetFormat(3)                                  // => m
    store.Modify("day format 5") = ""                   // => boolean false
    store.SetValidate("id", "id > 0")                   // => integer 1
    store.SetValidate("id", "id >")                     // => integer -1
    store.GetValidate("id")                             // => id > 0
    store.GetValue("name", 1)                           // => 'a' = 'Ada'
    store.GetValue("name", 2)                           // => ""
    store.SetValue("name", 7, "'b' = 'Ben'")            // => integer 1
    store.GetValue("name", 2)                           // => "'b' = 'Ben'"
    store.SetValue("name", 1, "b")                      // => integer -1
    store.ClearValues("name")                           // => integer 1
    store.GetValue("name", 1)                           // => ""
    store.SetTabOrder("id", 0)                          // => integer 1
    store.SetTabOrder("id", 4)                          // => integer 0
    store.SetBorderStyle("id", columnline)              // => integer 1
    store.GetBorderStyle("id")                          // => item 2
    store.GetBorderStyle(9)                             // => null
    store.SetPosition("id", "header name", 1)           // => integer 1
    store.Describe("id band")                           // => header name
    store.SetPosition("id", "footer", 1)                // => integer -1
end subroutine

public subroutine test_rows_go_elsewhere ()
    begin()
    datastore other = create datastore
    other.Create(store.Describe("definition"))          // => integer 1
    store.RowsCopy(1, 2, mainrows, other, 1, mainrows)  // => integer 1
    store.RowsMove(3, 3, mainrows, other, 9, filteredrows)  // => integer 1
    store.RowCount()                                    // => long 2
    other.RowCount()                                    // => long 2
    other.FilteredCount()                               // => long 1
    other.GetItemStatus(1, 0, mainrows)                 // => item 3
    store.RowsCopy(1, 9, mainrows, other, 1, mainrows)  // => integer -1
    store.RowsMove(1, 1, mainrows, store, 9, mainrows)  // => integer 1
    store.GetItemNumber(1, 1)                           // => double 1
    store.RowsDiscard(1, 2, mainrows)                   // => integer 1
    store.RowCount()                                    // => long 0
    store.RowsCopy(1, 1, mainrows, bare, 1, mainrows)   // => integer -1
    other.ShareData(store)                              // => integer 1
    store.RowCount()                                    // => long 2
    store.DeleteRow(1)
    other.RowCount()                                    // => long 1
    other.ShareDataOff()                                // => integer 1
    other.RowCount()                                    // => long 1
    store.RowCount()                                    // => long 0
    other.ShareData(bare)                               // => integer -1
end subroutine

public subroutine test_databases ()
    begin()
    transaction books = create transaction
    store.Retrieve()                                    // => long -1
    store.Update()                                      // => integer -1
    store.SetTransObject(books)                         // => integer -1
    books.connecttext = ":memory:"
    store.SetTrans(books)                               // => integer 1
    books.connecttext = ""
    store.GetTrans(books)                               // => integer 1
    books.connecttext                                   // => :memory:
    store.SetSQLSelect("select 7, 'a', null")           // => integer 1
    store.Retrieve(1, "two")                            // => long 1
    store.GetItemNumber(1, 1)                           // => double 7
    store.Retrieve(store)                               // => long 1
    store.ReselectRow(9)                                // => integer -1
    store.ResetTransObject()                            // => integer 1
    store.Retrieve()                                    // => long -1
    store.DBErrorCode()                                 // => long -1
    store.DBCancel()                                    // => integer 1
end subroutine

public subroutine test_groups_and_pages ()
    blob pdf
    begin()
    store.Collapse(1, 1)                                // => long 1
    store.IsExpanded(1, 1)                              // => boolean false
    store.ExpandAllChildren(1, 1)                       // => long 1
    store.IsExpanded(1, 1)                              // => boolean true
    store.CollapseAllChildren(9, 1)                     // => long -2
    store.CollapseLevel(1)                              // => long 1
    store.ExpandAll()                                   // => long 1
    store.Expand(none, 1)                               // => null long
    store.IsExpanded(1, 0)                              // => boolean false
    store.SelectTreeNode(1, 1, true)                    // => long 1
    store.SelectTreeNode(1, 2, true)                    // => long -2
    store.SetDetailHeight(1, 3, 40)                     // => integer 1
    store.SetDetailHeight(0, 3, 40)                     // => integer -1
    store.SetDetailHeight(1, 3, -1)                     // => integer -1
    store.SaveNativePDFToBlob(pdf)                      // => long 1
end subroutine

public subroutine test_typed_text ()
    begin()
    store.SetRow(3)
    store.SetColumn("id")
    store.GetText()                                     // => 2
    store.SetText("two")                                // => integer 1
    store.GetText()                                     // => two
    store.AcceptText()                                  // => integer -1
    store.GetMessageText()                              // => Id takes a whole number, not two
    store.Update()                                      // => integer -1
    store.SetText("7")                                  // => integer 1
    store.AcceptText()                                  // => integer 1
    store.AcceptText()                                  // => integer 1
    store.GetItemNumber(3, "id")                        // => double 7
    store.SetText(nothing)                              // => null integer
    store.Reset()
    store.SetText("8")                                  // => integer -1
    store.GetText()                                     // => ""
end subroutine

public subroutine test_dates ()
    begin()
    store.Create("time at~ndatetime since~ndate day")   // => integer 1
    store.InsertRow(0)
    store.SetItem(1, "at", Time(10, 11, 12))            // => integer 1
    store.SetItem(1, "since", Date(2026, 1, 31))        // => integer 1
    store.GetItemTime(1, "at")                          // => time 10:11:12
    store.GetItemDateTime(1, "since")                   // => datetime 2026-01-31 00:00:00
    store.GetItemTime(1, "since")                       // => error 12
    store.GetItemDateTime(1, "day")                     // => error 12
    store.GetItemDate(1, "day")                         // => null date
    store.GetItemTime(0, "at")                          // => error 6
    store.GetItemDateTime(none, "since")                // => null datetime
end subroutine

public subroutine test_files ()
    begin()
    string text
    store.SetItem(1, "name", "a")
    store.SaveAs("rows.txt", savetext, true)            // => integer 1
    store.SaveAs("nowhere/rows.txt", savetext, true)    // => integer -1
    store.SaveAs(nothing, savetext, true)               // => null integer
    store.SaveAs()                                      // => integer -1
    store.SaveAsAscii("rows.asc", ";", "'", "~n")       // => integer 1
    store.SaveAsAscii("rows.asc", nothing, nothing)     // => integer 1
    store.ImportFile("rows.asc")                        // => long 3
    store.SaveAsAscii(nothing)                          // => integer -1
    store.SaveAsFormattedText("rows.out")               // => integer 1
    store.SaveAsFormattedText(nothing)                  // => integer -1
    store.ImportFile("rows.txt")                        // => long 3
    store.ImportFile("rows.txt", 2, 3)                  // => long 2
    store.ImportFile("nothing.txt")                     // => long -1
    store.ImportFile("")                                // => long -1
    store.GetMessageText()                              // => ""
    store.GetItemString(4, "name")                      // => a
    store.Reset()
    store.ImportString("1~ta~r~n2~tb")                  // => long 2
    store.ImportString("1,a", 1, 1)                     // => long -1
    store.ImportString(savecsv, "3,c")                  // => long 1
    store.ImportString("")                              // => long 0
    store.ImportString(nothing)                         // => null long
    store.ImportString("4~td", none)                    // => null long
    store.RowCount()                                    // => long 3
    store.ImportClipboard()                             // => long 0
    store.ImportClipboard(savecsv, none)                // => null long
    store.ImportFile(nothing)                           // => long -1
    savetype no_type
    SetNull(no_type)
    store.ImportString(no_type, "5~te")                 // => long -3
end subroutine

public subroutine test_states ()
    begin()
    blob state
    string text
    datastore other = create datastore
    store.GetFullState(state) > 0                       // => boolean true
    other.SetFullState(state)                           // => integer 1
    other.RowCount()                                    // => long 3
    store.GetFullState(text) = Len(state)               // => boolean true
    store.Reset()
    store.SetFullState(text)                            // => integer 1
    store.RowCount()                                    // => long 3
    store.SetFullState("OVBLOB")                        // => integer -5
    store.SetFullState("OVBLOB0A1b")                    // => integer -5
    store.SetFullState(nothing)                         // => null integer
    store.GetChanges(state) > 0                         // => boolean true
    store.ResetUpdate()
    store.SetChanges(state)                             // => integer 1
    store.SetChanges("OVBLOB0A1")                       // => integer -5
    store.SetChanges(Blob("x"))                         // => integer -1
    store.SetChanges(nothing)                           // => null integer
end subroutine

public subroutine test_json ()
    begin()
    string error
    store.ExportJson()                                  // => [{"id":3,"name":null,"day":null},{"id":1,"name":null,"day":null},{"id":2,"name":null,"day":null}]
    store.ExportJson(mainrows, 2, 2, 1, 1)              // => [{"id":1}]
    store.ExportRowAsJson(1)                            // => {"id":3,"name":null,"day":null}
    store.ExportRowAsJson(9)                            // => ""
    store.ExportRowAsJson(none)                         // => null string
    store.ImportJson("[[4, ~"a~"]]")                    // => long 1
    store.ImportJson("[")                               // => long -1
    store.ImportJsonByKey("[{~"name~": ~"b~"}]")        // => long 1
    store.ImportJsonByKey("{", error)                   // => long -1
    error <> ""                                         // => boolean true
    store.ImportRowFromJson("{~"id~": 9}", 1)           // => long 1
    store.GetItemNumber(1, "id")                        // => double 9
    store.ImportRowFromJson("{~"id~": 9}", 99)          // => long -2
    store.ImportRowFromJson(nothing, 1)                 // => null long
end subroutine

public subroutine test_others ()
    begin()
    resultset result
    gridletchild child
    datastore other = create datastore
    holder.GetChild("number", child)                    // => integer 1
    store.GetChild("id", child)                         // => integer -1
    store.GetChild("nobody", child)                     // => integer -1
    store.GetChild(nothing, child)                      // => null integer
    store.GenerateResultSet_RS(result)                  // => integer 1
    other.CreateGTFromRS(result)                        // => integer 1
    other.RowCount()                                    // => long 3
    store.CreateGTFromRS(result)                        // => integer 1
    store.ShareData(other)                              // => integer 1
    store.ShareDataOff()                                // => integer 1
    store.ShareDataOff()                                // => integer 1
    store.GetSQLSelect()                                // => ""
    store.SetSQLPreview("select 1")                     // => integer 1
    store.GetSQLPreview()                               // => select 1
    store.DBErrorMessage()                              // => ""
    long row = 5
    int in = 6
    store.GetUpdateStatus(row, in)                      // => integer 1
    String(row) + String(in)                            // => 00
    store.CrosstabDialog()                              // => integer -1
    store.Print()                                       // => integer -1
    store.PrintCancel()                                 // => integer -1
    begin()
    store.CollapseAll()                                 // => long 1
    store.ExpandLevel(1)                                // => long 1
    store.ExpandLevel(2)                                // => long -2
end subroutine

// Functions that are not supported answer as if they had failed.
public subroutine test_ink_and_the_like ()
    begin()
    blob picture
    boolean is_bold
    long color
    int size
    alignment align
    string face
    oleobject data
    inkpictureformat format
    store.OleActivate(1, "id", 0)                       // => integer -1
    store.GenerateResultSet()                           // => integer -1
    store.BindAdoDataTable(data)                        // => long -1
    store.SetWSObject(store)                            // => integer -1
    store.SetHTMLAction("a", "b")                       // => integer -1
    store.ResetInk()                                    // => integer -1
    store.SaveInk("name", 1, "ink")                     // => integer -1
    store.SaveInkBlob("name", 1, picture)               // => integer -1
    store.SaveInkPicture("name", 1, "ink", format)          // => integer -1
    store.GetRichTextStyle(bold, is_bold)               // => long -1
    store.SetRichTextStyle(1, 1, 1, 1)                  // => long -1
    store.GetRichTextColor(color)                       // => long -1
    store.SetRichTextColor(0)                           // => long -1
    store.GetRichTextSize(size)                         // => long -1
    store.SetRichTextSize(9)                            // => long -1
    store.GetRichTextAlign(align)                       // => long -1
    store.SetRichTextAlign(left)                        // => long -1
    store.GetRichTextFaceName(face)                     // => long -1
    store.SetRichTextFaceName("Sans")                   // => long -1
end subroutine

public subroutine test_without_a_definition ()
    begin()
    blob data
    string text
    long row = 1
    int column = 1
    boolean is_bold
    alignment align
    oleobject ole
    inkpictureformat format
    resultset result
    gridletchild child
    transaction books = create transaction
    bare.AcceptText()                                   // => integer 1
    bare.ClearValues(1)                                 // => null integer
    bare.CrosstabDialog()                               // => integer -1
    bare.SetCultureFormat("de")                         // => integer 0
    bare.Find("true", 1, 1)                             // => long -1
    bare.FindGroupChange(1, 1)                          // => long -1
    bare.FindRequired(mainrows, row, column, text, 0)   // => integer -1
    bare.GetItemStatus(1, 1, mainrows)                  // => null
    bare.GetNextModified(0, mainrows)                   // => long -1
    bare.GetUpdateStatus(row, column)                   // => integer -1
    bare.GroupCalc()                                    // => integer -1
    bare.GetRowId(1)                                    // => long 0
    bare.GetRowFromId(1)                                // => long 0
    bare.OleActivate(1, 1, 0)                           // => null integer
    bare.ResetUpdate()                                  // => integer -1
    bare.SetItemStatus(1, 1, mainrows, itemchanged)     // => null integer
    bare.SetPosition("a", "detail", 1)                  // => integer -1
    bare.SetSQLPreview("select 1")                      // => integer -1
    bare.ShareDataOff()                                 // => integer -1
    bare.DBCancel()                                     // => integer -1
    bare.DBErrorCode()                                  // => long 0
    bare.DeletedCount()                                 // => long 0
    bare.DeleteRow(1)                                   // => integer -1
    bare.Filter()                                       // => integer 1
    bare.FilteredCount()                                // => long 0
    bare.GetBorderStyle(1)                              // => null
    bare.GetClickedColumn()                             // => integer -1
    bare.GetClickedRow()                                // => long -1
    bare.GetColumn()                                    // => integer 0
    bare.GetRow()                                       // => long 0
    bare.GetSelectedRow(0)                              // => long -1
    bare.InsertRow(0)                                   // => long -1
    bare.IsSelected(1)                                  // => boolean false
    bare.GetItemDate(1, 1)                              // => null date
    bare.GetItemTime(1, 1)                              // => null time
    bare.GetItemDateTime(1, 1)                          // => null datetime
    bare.GetItemDecimal(1, 1)                           // => null decimal
    bare.GetItemNumber(1, 1)                            // => null double
    bare.GetItemString(1, 1)                            // => null string
    bare.GetItemUnformattedString(1, 1)                 // => null string
    bare.GetItemFormattedString(1, 1)                   // => null string
    bare.Describe("definition")                         // => ""
    bare.GetBandAtPointer()                             // => ""
    bare.GetObjectAtPointer()                           // => ""
    bare.GetSQLPreview()                                // => ""
    bare.Modify("a width 1")                            // => ""
    bare.DBErrorMessage()                               // => ""
    bare.GetColumnName()                                // => ""
    bare.GetFormat(1)                                   // => null string
    bare.GetSQLSelect()                                 // => ""
    bare.GetText()                                      // => ""
    bare.GetValidate(1)                                 // => null string
    bare.GetValue(1, 1)                                 // => null string
    bare.GetTrans(books)                                // => integer 1
    bare.GetChanges(data)                               // => long -1
    bare.GetFullState(data)                             // => long -1
    bare.ImportClipboard()                              // => null long
    bare.ImportFile("rows.txt")                         // => null long
    bare.ImportString("1")                              // => null long
    bare.GenerateResultSet_RS(result)                   // => integer -1
    bare.GenerateResultSet()                            // => integer -1
    bare.CreateGTFromRS(result)                         // => integer -1
    bare.GetChild("a", child)                           // => integer -1
    bare.ShareData(store)                               // => integer -1
    store.ShareData(bare)                               // => integer -1
    bare.Retrieve()                                     // => long -1
    bare.BindAdoDataTable(ole)                          // => long -1
    bare.Update()                                       // => integer 1
    bare.Reset()                                        // => integer 1
    bare.ReselectRow(1)                                 // => integer -1
    bare.RowCount()                                     // => long 0
    bare.ModifiedCount()                                // => long 0
    bare.SetTransObject(books)                          // => integer -1
    bare.SetTrans(books)                                // => integer 1
    bare.ResetTransObject()                             // => integer -1
    bare.SetWSObject(books)                             // => integer -1
    bare.SetSQLSelect("select 1")                       // => integer -1
    bare.SetChanges(data)                               // => integer -1
    bare.SetFullState(data)                             // => integer -5
    bare.SetItem(1, 1, 1)                               // => null integer
    bare.SetRow(1)                                      // => integer -1
    bare.SetColumn(1)                                   // => null integer
    bare.SetText("a")                                   // => integer -1
    bare.SetFilter("true")                              // => integer -1
    bare.SetSort("a")                                   // => integer -1
    bare.SetFormat(1, "0")                              // => null integer
    bare.SetValidate(1, "true")                         // => null integer
    bare.SetValue(1, 1, "1 = 2")                        // => null integer
    bare.SetTabOrder(1, 1)                              // => null integer
    bare.SetBorderStyle(1, columnline)                  // => null integer
    bare.SelectRow(1, true)                             // => integer 1
    bare.Sort()                                         // => integer 1
    bare.SetRowFocusIndicator(1)                        // => integer 1
    bare.SetDetailHeight(1, 1, 1)                       // => integer -1
    bare.SetHTMLAction("a", "b")                        // => integer -1
    bare.GetMessageText()                               // => ""
    bare.Print()                                        // => integer -1
    bare.PrintCancel()                                  // => integer -1
    bare.SaveAs("bare.txt", savetext, true)             // => integer -1
    bare.SaveAsAscii("bare.txt")                        // => integer -1
    bare.SaveAsFormattedText("bare.txt")                // => integer -1
    bare.SaveNativePDFToBlob(data)                      // => long -1
    bare.ResetInk()                                     // => integer -1
    bare.SaveInk("a", 1, "ink")                         // => integer -1
    bare.SaveInkBlob("a", 1, data)                      // => integer -1
    bare.SaveInkPicture("a", 1, "ink", format)          // => integer -1
    bare.ScrollNextRow()                                // => long -1
    bare.ScrollPriorRow()                               // => long -1
    bare.ScrollNextPage()                               // => long -1
    bare.ScrollPriorPage()                              // => long -1
    bare.ScrollToRow(1)                                 // => long -1
    bare.RowsCopy(1, 1, mainrows, store, 1, mainrows)   // => integer -1
    store.RowsCopy(1, 1, mainrows, bare, 1, mainrows)   // => integer -1
    bare.RowsMove(1, 1, mainrows, store, 1, mainrows)   // => integer -1
    bare.RowsDiscard(1, 1, mainrows)                    // => integer -1
    bare.Expand(1, 1)                                   // => long -1
    bare.Collapse(1, 1)                                 // => long -1
    bare.ExpandAll()                                    // => long -1
    bare.CollapseAll()                                  // => long -1
    bare.ExpandAllChildren(1, 1)                        // => long -1
    bare.CollapseAllChildren(1, 1)                      // => long -1
    bare.ExpandLevel(1)                                 // => long -1
    bare.CollapseLevel(1)                               // => long -1
    bare.IsExpanded(1, 1)                               // => boolean false
    bare.SelectTreeNode(1, 1, true)                     // => long -1
    bare.GetRichTextStyle(bold, is_bold)                // => long -1
    bare.SetRichTextStyle(1, 1, 1, 1)                   // => long -1
    bare.GetRichTextColor(row)                          // => long -1
    bare.SetRichTextColor(0)                            // => long -1
    bare.GetRichTextSize(column)                        // => long -1
    bare.SetRichTextSize(9)                             // => long -1
    bare.GetRichTextAlign(align)                        // => long -1
    bare.SetRichTextAlign(left)                         // => long -1
    bare.GetRichTextFaceName(text)                      // => long -1
    bare.SetRichTextFaceName("Sans")                    // => long -1
    bare.ImportJson("[]")                               // => long -1
    bare.ImportJsonByKey("[]")                          // => long -1
    bare.ExportJson()                                   // => ""
    bare.ImportRowFromJson("{}", 1)                     // => long -1
    bare.ExportRowAsJson(1)                             // => ""
    bare.Create("long")                                 // => integer -1
end subroutine
