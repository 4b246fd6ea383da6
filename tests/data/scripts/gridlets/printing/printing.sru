// A report of 90 rows in three groups, on three pages.
global type printing from nonvisualobject
    transaction books
    sales_store store
end type

public subroutine begin ()
    long i
    books = create transaction
    books.connecttext = ":memory:"
    connect using books;
    execute immediate "create table sales (city varchar(20), amount numeric(12, 2))" using books;
    for i = 1 to 90
        string city = "City" + String(Mod(i, 3))
        insert into sales values (:city, :i) using books;
    end for
    store = create sales_store
    store.SetTransObject(books)
    store.Retrieve()                                    // => long 90
end subroutine

private function string first_bytes (blob pdf)
    return String(BlobMid(pdf, 1, 5), encodingansi)
end function

public subroutine test_pages_have_events ()
    blob pdf
    begin()
    store.SaveNativePDFToBlob(pdf)                      // => long 1
    first_bytes(pdf)                                    // => %PDF-
    store.told                                          // => "start3 page1 page2 page3 end3 "
    store.told = ""
    store.refused = "start"
    store.SaveNativePDFToBlob(pdf)                      // => long -1
    store.told                                          // => "start3 end0 "
    store.told = ""
    store.refused = ""
    store.cancels = true
    store.SaveNativePDFToBlob(pdf)                      // => long -1
    store.told                                          // => "start3 page1 end0 "
    store.PrintCancel()                                 // => integer -1
end subroutine

public subroutine test_margins_can_change ()
    begin()
    store.Modify("gridlet margin 400~ngridlet paper 'A5'")  // => ""
    store.Modify("gridlet margin 400 landscape")            // => ""
    store.told                                              // => "margin400 "
end subroutine

public subroutine test_a_file_is_written ()
    begin()
    FileDelete("sales.pdf")
    store.SaveAs("sales.pdf", savepdf, true)            // => integer 1
    FileLength("sales.pdf") > 1000                      // => boolean true
    FileDelete("sales.pdf")                             // => boolean true
end subroutine

public subroutine test_closed_groups_take_no_room ()
    blob pdf
    begin()
    store.IsExpanded(1, 1)                              // => boolean true
    store.Collapse(40, 1)                               // => long 1
    store.told                                          // => "collapsing40.1 collapsed40.1 "
    store.IsExpanded(31, 1)                             // => boolean false
    store.IsExpanded(1, 1)                              // => boolean true
    store.CollapseAll()                                 // => long 1
    store.told = ""
    store.SaveNativePDFToBlob(pdf)                      // => long 1
    store.told                                          // => "start1 page1 end1 "
    store.refused = "expanding"
    store.Expand(1, 1)                                  // => long -3
    store.IsExpanded(1, 1)                              // => boolean false
    store.ExpandLevel(1)                                // => long 1
    store.IsExpanded(1, 1)                              // => boolean true
    store.Expand(1, 2)                                  // => long -2
    store.ExpandLevel(2)                                // => long -2
    store.SelectTreeNode(1, 1, true)                    // => long 1
    store.SetDetailHeight(1, 90, 0)                     // => integer 1
    store.SetDetailHeight(1, 91, 0)                     // => integer -1
    store.told = ""
    store.SaveNativePDFToBlob(pdf)                      // => long 1
    store.told                                          // => "start1 page1 end1 "
end subroutine

public subroutine test_without_a_display_nobody_is_asked ()
    begin()
    store.SaveAs()                                      // => integer -1
    store.ImportFile("")                                // => long -1
    store.CrosstabDialog()                              // => integer -1
    PrintGridlet(99, store)                             // => integer -1
end subroutine

public subroutine test_a_crosstab ()
    string columns = "retrieve~nselect city, amount from sales~nend retrieve~nstring city~ndecimal{2} amount~n"
    begin()
    store.Create(columns + "computed high = amount > 45~ncrosstab city by high sum(amount)")  // => integer 1
    store.Retrieve()                                    // => long 3
    store.GetItemDecimal(1, "high_0")                   // => decimal 360.00
    store.GetItemDecimal(1, "high_1")                   // => decimal 1035.00
    store.Sort()                                        // => integer 1
end subroutine

public subroutine test_values_above_a_crosstab_are_written_as_below ()
    string columns = "select city, '2026-03-05', amount from sales~nend retrieve~nstring city~ndate day~nlong amount~n"
    begin()
    store.Create("retrieve~n" + columns + "crosstab city by day amount")     // => integer 1
    store.SetCultureFormat("de-DE")                     // => integer 1
    store.Retrieve()                                    // => long 3
    store.Describe("day_2026_03_05 label")              // => 05.03.2026
end subroutine
