global type byhand from nonvisualobject
end type

public subroutine test_window ()
    customer it = create customer
    it.title                                 // => Customer
    it.width                                 // => 1900
    it.height                                // => 900
    it.visible and it.enabled and it.resizable   // => true
    UpperBound(it.control)                   // => 4
    it.control[1] = it.name                  // => true
    it.control[2] = it.save_button           // => true
    it.control[4] = it.address               // => true
    IsValid(it.rows)                         // => true
    IsValid(it.clock)                        // => false
    it.name.x                                // => 300
    it.name.facename                         // => Tahoma
    it.name.taborder                         // => 1
    it.save_button.text                      // => &Save
    it.save_button.default                   // => true
    it.save_button.enabled                   // => true
    it.under.endy                            // => 240
    it.address.town.item[3]                  // => Ulm
    UpperBound(it.address.control)           // => 1
end subroutine

public subroutine test_scripts_of_parts_find_functions_of_the_window ()
    customer it = create customer
    it.save_button.event clicked()
    it.saved                                 // => 1
    it.name.text = "nobody"
    it.save_button.event clicked()
    it.saved                                 // => 0
    it.address.town.count()                  // => 4
    it.title                                 // => counted
end subroutine

public subroutine test_menu ()
    customer it = create customer
    m_customer menus = it.menuobject
    UpperBound(menus.item)                   // => 1
    menus.item[1] = menus.file               // => true
    UpperBound(menus.file.item)              // => 2
    menus.file.save.text                     // => &Save
    menus.file.save.shortcut                 // => 339
    menus.file.quit.shortcut                 // => 1651
    menus.file.save.visible and menus.file.save.enabled   // => true
    menus.file.save.parentwindow = it        // => true
    menus.file.save.event clicked()
    it.title                                 // => menu
end subroutine

public subroutine test_descendant ()
    better it = create better
    it.title                                 // => Better
    it.width                                 // => 1900
    it.saved                                 // => 40
    it.rate * 3                              // => 3.75
    it.last_mark()                           // => 9
    UpperBound(it.control)                   // => 5
    it.control[2] = it.save_button           // => true
    it.save_button.text                      // => &Keep
    it.save_button.x                         // => 300
    it.control[5] = it.remark                // => true
    it.menuobject.ClassName()                // => m_better
    m_better menus = it.menuobject
    UpperBound(menus.item)                   // => 2
    menus.help.parentwindow = it             // => true
end subroutine

public subroutine test_own_create_does_all ()
    handmade it = create handmade
    IsValid(it.first)                        // => false
    UpperBound(it.control)                   // => 1
end subroutine

public subroutine test_tab ()
    pages it = create pages
    UpperBound(it.control)                   // => 2
    it.control[2].text                       // => Two
    IsValid(it.one.ok)                       // => true
end subroutine

public subroutine test_what_is_not_said ()
    editmask mask = create editmask
    mask.increment                           // => double 1
    mask.vscrollbar                          // => false
    mask.border and mask.visible             // => true
    mask.taborder                            // => 1
    mask.height                              // => 96
    statictext label = create statictext
    label.taborder                           // => 0
    label.textsize                           // => -9
    label.backcolor                          // => 536870912
    menu command = create menu
    command.visible and command.enabled and command.toolbaritemvisible   // => true
    picturelistbox names = create picturelistbox
    names.picturewidth                       // => 16
    names.border                             // => true
end subroutine
