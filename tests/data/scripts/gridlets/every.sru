// Every function of Gridlets, with usual values, null, 0 and beyond the end.
global type every from nonvisualobject
    datastore store
    datastore bare
    long none
    string nothing
end type

public subroutine begin ()
    store = create datastore
    bare = create datastore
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
    bare.ScrollToRow(1)                                 // => long -1
    bare.GetClickedRow()                                // => long 0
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
    bare.RowCount()                                     // => long 0
    bare.InsertRow(0)                                   // => long -1
    bare.DeleteRow(1)                                   // => integer -1
    bare.Reset()                                        // => integer 1
    bare.IsSelected(1)                                  // => boolean false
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
    bare.GetItemNumber(1, 1)                            // => null double
    bare.SetItem(1, 1, 1)                               // => null integer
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
    bare.ModifiedCount()                                // => long 0
    bare.ResetUpdate()                                  // => integer -1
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
    bare.Sort()                                         // => integer 1
    bare.Filter()                                       // => integer 1
    bare.Find("true", 1, 1)                             // => long -1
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
    bare.GetColumn()                                    // => integer 0
    bare.GetFormat(1)                                   // => null string
    bare.Describe("definition")                         // => ""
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
    bare.Retrieve()                                     // => long -1
    bare.Update()                                       // => integer 1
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
    bare.SaveNativePDFToBlob(pdf)                       // => long -1
    bare.Print()                                        // => integer -1
    bare.PrintCancel()                                  // => integer -1
    bare.ExpandAll()                                    // => long -1
    bare.IsExpanded(1, 1)                               // => boolean false
    bare.CrosstabDialog()                               // => integer -1
end subroutine
