// A ribbon bar without a window, and the menus of its buttons.
global type bars from nonvisualobject
end type

public subroutine test_items_are_found_by_their_place ()
    ribbonbar bar = create ribbonbar
    ribboncategoryitem category
    ribbontabbuttonitem tab
    any found
    long home, panel
    home = bar.insertcategorylast("Home")
    bar.insertcategorylast("View")
    bar.inserttabbuttonlast("Help", "ue_help")
    panel = bar.insertpanellast(home, "Orders")
    bar.insertcheckboxlast(panel, "Paid", "ue_paid")
    bar.getcategorycount()                          // => long 2
    bar.gettabbuttoncount()                         // => long 1
    bar.getcategorybyindex(2, category)             // => integer 1
    category.text                                   // => View
    bar.getcategorybyindex(3, category)             // => integer -1
    bar.gettabbuttonbyindex(1, tab)                 // => integer 1
    tab.text                                        // => Help
    bar.getchilditembyindex(panel, 1, found)        // => integer 1
    ClassName(found)                                // => ribboncheckboxitem
    bar.getchilditembyindex(panel, 2, found)        // => integer -1
    bar.getactivecategory(category)                 // => integer 1
    category.text                                   // => Home
    bar.setactivecategorybyindex(2)                 // => integer 1
    bar.setactivecategorybyindex(3)                 // => integer -1
    bar.getactivecategory(category)                 // => integer 1
    category.text                                   // => View
    bar.setactivecategory(home)                     // => integer 1
    bar.setactivecategory(panel)                    // => integer -1
    bar.getitem(panel, found)                       // => integer 1
    bar.setitem(panel, found)                       // => integer 1
    bar.setitem(home, found)                        // => integer -1
    bar.setitem(home, 5)                            // => integer -1
    bar.setitem("Home")                             // => integer -1
    bar.deleteitem(panel)                           // => integer 1
    bar.getchilditemcount(home)                     // => long 0
    bar.getbestheight()                             // => integer 0
    bar.setminimized(true)                          // => integer 1
    bar.isminimized()                               // => boolean true
end subroutine

public subroutine test_menus_of_the_application_button ()
    ribbonbar bar = create ribbonbar
    ribbonapplicationbuttonitem button = create ribbonapplicationbuttonitem
    ribbonapplicationmenu menu = create ribbonapplicationmenu
    ribbonmenuitem item = create ribbonmenuitem
    ribbonmenuitem found = create ribbonmenuitem
    string title
    item.text = "Print"
    menu.insertmasteritemlast("Open", "ue_open", "")        // => long 1
    menu.insertmasteritemfirst("New", "ue_new", "")         // => long 1
    menu.insertmasteritem(2, item)                          // => long 2
    menu.insertmasteritemlast(2, "Preview", "ue_look", "")  // => long 1
    menu.insertmasteritemfirst(2, item)                     // => long 1
    menu.addmasterseparatoritem()                           // => long 4
    menu.getmasteritemcount()                               // => long 4
    menu.getmasteritemcount(2)                              // => long 2
    menu.getmasteritem(2, found)                            // => integer 1
    found.text                                              // => Print
    menu.getmasteritem(2, 2, found)                         // => integer 1
    found.text                                              // => Preview
    menu.setmasteritem(1, item)                             // => integer 1
    menu.setmasteritem(2, 3, item)                          // => integer -1
    menu.deletemasteritem(2, 1)                             // => long 1
    menu.deletemasteritem(4)                                // => long 3
    menu.insertrecentitemlast("b.txt", "ue_recent")         // => long 1
    menu.insertrecentitemfirst("a.txt", "ue_recent")        // => long 1
    menu.insertrecentitem(2, "c.txt", "ue_recent")          // => long 2
    menu.getrecentitemcount()                               // => long 3
    menu.getrecentitem(2, found)                            // => integer 1
    found.text                                              // => c.txt
    menu.setrecentitem(3, item)                             // => integer 1
    menu.deleterecentitem(1)                                // => long 2
    menu.setrecenttitle("Latest")                           // => integer 1
    menu.getrecenttitle(title)                              // => integer 1
    title                                                   // => Latest

    button.setmenu(menu)                                    // => integer 1
    bar.setapplicationbutton(button)                        // => integer 1
    bar.getapplicationbutton(button)                        // => integer 1
    menu = create ribbonapplicationmenu
    bar.getapplicationmenubybuttonhandle(button.itemhandle, menu)   // => integer 1
    menu.getmasteritemcount()                               // => long 3
    menu.getrecentitemcount()                               // => long 2
    menu.clearrecentitems()                                 // => integer 1
    menu.getrecentitemcount()                               // => long 0
    bar.removeapplicationbutton()                           // => integer 1
    bar.getapplicationbutton(button)                        // => integer -1
end subroutine

public subroutine test_menus_of_buttons ()
    ribbonbar bar = create ribbonbar
    ribbonsmallbuttonitem button = create ribbonsmallbuttonitem
    ribbonmenu menu = create ribbonmenu
    ribbonmenuitem item = create ribbonmenuitem
    ribbonmenuitem found = create ribbonmenuitem
    item.text = "Values"
    menu.insertitemfirst("Formats", "ue_formats", "")       // => long 1
    menu.insertitemfirst(item)                              // => long 1
    menu.insertitem(2, "All", "ue_all", "")                 // => long 2
    menu.insertitem(3, 1, item)                             // => long 1
    menu.insertitemlast(3, item)                            // => long 2
    menu.addseparatoritem(3)                                // => long 3
    menu.setitem(3, 1, item)                                // => integer 1
    menu.getitem(2, found)                                  // => integer 1
    found.text                                              // => All
    menu.deleteitem(3, 1)                                   // => long 2
    menu.deleteitem(1)                                      // => long 2
    button.setmenu(menu)                                    // => integer 1
    button.itemhandle = bar.insertsmallbuttonlast(bar.insertpanellast(bar.insertcategorylast("Home"), "Edit"), button)
    menu = create ribbonmenu
    button.getmenu(menu)                                    // => integer 1
    menu.getitemcount()                                     // => long 2
    menu = create ribbonmenu
    bar.getmenubybuttonhandle(button.itemhandle, menu)      // => integer 1
    menu.getitemcount(2)                                    // => long 2
end subroutine

public subroutine test_rows_of_combo_boxes ()
    ribboncomboboxitem towns = create ribboncomboboxitem
    towns.additem("Oslo", 1)                                // => integer 1
    towns.insertitem("Rome", 1)                             // => integer 1
    towns.insertitem("Paris", 3, 2)                         // => integer 2
    towns.text(2)                                           // => Paris
    towns.totalitems()                                      // => integer 3
    towns.deleteitem(1)                                     // => integer 2
    towns.setboxpicturelist("Save!,Open!")                  // => integer 1
    towns.getboxpicturelist()                               // => "Save!,Open!"
end subroutine
