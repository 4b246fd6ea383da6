global type form from window
    title = "Choosing"
    width = 3400, height = 2600
    string towns[] = {"Oslo", "Paris", "Prague", "Riga", "Rome", "Turin"}
    string others[] = {"Bern", "Bonn"}
    long placehandle, kindhandle, counthandle
    string heard                             // what events tell of choices
end type

event open
    table.AddColumn("Town", left, 600)
    begin()
end event

public subroutine fill ()
    integer i
    bar.fillbox(placehandle)
    bar.fillbox(kindhandle)
    fixed.Reset()
    pictured.Reset()
    free.Reset()
    rows.Reset()
    marks.Reset()
    table.DeleteItems()
    tree.DeleteItem(0)
    for i = 1 to UpperBound(towns)
        fixed.AddItem(towns[i])
        pictured.AddItem(towns[i])
        free.AddItem(towns[i])
        rows.AddItem(towns[i])
        marks.AddItem(towns[i])
        table.AddItem(towns[i], 0)
        tree.InsertItemLast(0, towns[i], 0)
    end for
end subroutine

// Without emptying them at once.
public subroutine exchange (string those[])
    integer i
    for i = 1 to UpperBound(those)
        fixed.AddItem(those[i])
        pictured.AddItem(those[i])
        free.AddItem(those[i])
        rows.AddItem(those[i])
        marks.AddItem(those[i])
        table.AddItem(those[i], 0)
        tree.InsertItemLast(0, those[i], 0)
    end for
end subroutine

public subroutine clear ()
    while rows.TotalItems() > 0
        remove()
    end while
end subroutine

// At the top, and away again.
public subroutine add (string town)
    fixed.InsertItem(town, 1)
    pictured.InsertItem(town, 1)
    free.InsertItem(town, 1)
    rows.InsertItem(town, 1)
    marks.InsertItem(town, 1)
    table.InsertItem(1, town, 0)
    tree.InsertItemFirst(0, town, 0)
end subroutine

public subroutine remove ()
    fixed.DeleteItem(1)
    pictured.DeleteItem(1)
    free.DeleteItem(1)
    rows.DeleteItem(1)
    marks.DeleteItem(1)
    table.DeleteItem(1)
    tree.DeleteItem(tree.FindItem(roottreeitem, 0))
end subroutine

// What is chosen there is chosen again.
public subroutine assign ()
    fixed.text = fixed.text
    pictured.text = pictured.text
    level.position = level.position
    date chosen
    days.GetSelectedDate(chosen)
    days.SetSelectedDate(chosen)
    paid.checked = paid.checked
    bymail.checked = bymail.checked
    bar.offer(true, true)
    free.text = free.text
    rows.SelectItem(rows.SelectedIndex())
    if table.SelectedIndex() > 0 then table.SetItem(table.SelectedIndex(), chosenitem())
    due.value = due.value
    day.value = day.value
    price.text = price.text
    month.text = month.text
end subroutine

public function listviewitem chosenitem ()
    listviewitem it
    table.GetItem(table.SelectedIndex(), it)
    return it
end function

public subroutine enable (boolean enabled)
    fixed.enabled = enabled
    pictured.enabled = enabled
    days.enabled = enabled
    paid.enabled = enabled
    bymail.enabled = enabled
    byhand.enabled = enabled
    bar.offer(enabled, true)
    free.enabled = enabled
    rows.enabled = enabled
    marks.enabled = enabled
    table.enabled = enabled
    tree.enabled = enabled
    due.enabled = enabled
    day.enabled = enabled
    price.enabled = enabled
    month.enabled = enabled
end subroutine

public subroutine show (boolean visible)
    fixed.visible = visible
    pictured.visible = visible
    level.visible = visible
    days.visible = visible
    paid.visible = visible
    bymail.visible = visible
    byhand.visible = visible
    bar.offer(true, visible)
    free.visible = visible
    rows.visible = visible
    marks.visible = visible
    table.visible = visible
    tree.visible = visible
    due.visible = visible
    day.visible = visible
    price.visible = visible
    month.visible = visible
end subroutine

public subroutine rename ()
    integer i
    listviewitem it
    treeviewitem branch
    for i = 1 to table.TotalItems()
        table.GetItem(i, it)
        it.label += "!"
        table.SetItem(i, it)
    end for
    long handle = tree.FindItem(roottreeitem, 0)
    while handle > 0
        tree.GetItem(handle, branch)
        branch.label = String(branch.label) + "!"
        tree.SetItem(handle, branch)
        handle = tree.FindItem(nexttreeitem, handle)
    end while
end subroutine

public subroutine untick ()
    integer i
    listviewitem it
    treeviewitem branch
    for i = 1 to table.TotalItems()
        table.GetItem(i, it)
        it.statepictureindex = 1
        table.SetItem(i, it)
    end for
    long handle = tree.FindItem(roottreeitem, 0)
    while handle > 0
        tree.GetItem(handle, branch)
        branch.statepictureindex = 1
        tree.SetItem(handle, branch)
        handle = tree.FindItem(nexttreeitem, handle)
    end while
end subroutine

public subroutine begin ()
    marks.SetState(0, false)
    untick()
    fill()
    fixed.SelectItem(1)
    pictured.SelectItem(1)
    level.position = 50
    days.SetSelectedDate(Date("2027-03-05"))
    paid.checked = false
    bymail.checked = true
    bar.begin()
    free.SelectItem(1)
    rows.SelectItem(1)
    table.SetItem(1, firstitem())
    tree.SelectItem(tree.FindItem(roottreeitem, 0))
    due.value = DateTime(Date("2027-03-05"))
    day.value = DateTime(Date("2027-03-05"))
    price.text = "5"
    month.text = "2027-03-05"
    told.text = ""
end subroutine

public function listviewitem firstitem ()
    listviewitem it
    table.GetItem(1, it)
    it.selected = true
    it.hasfocus = true
    return it
end function

// One after the other, in the order of the controls.
public subroutine tell ()
    integer i
    treeviewitem branch
    told.text = fixed.text + "|" + free.text + "|" + rows.SelectedItem() + "|"
    for i = 1 to marks.TotalItems()
        if marks.State(i) = 1 then told.text += marks.Text(i) + ","
    end for
    told.text += "|"
    if table.SelectedIndex() > 0 then told.text += chosenitem().label
    listviewitem it
    for i = 1 to table.TotalItems()
        table.GetItem(i, it)
        if it.statepictureindex = 2 then told.text += "," + it.label
    end for
    told.text += "|"
    if tree.GetItem(tree.FindItem(currenttreeitem, 0), branch) = 1 then told.text += String(branch.label)
    long handle = tree.FindItem(roottreeitem, 0)
    while handle > 0
        tree.GetItem(handle, branch)
        if branch.statepictureindex = 2 then told.text += "," + String(branch.label)
        handle = tree.FindItem(nexttreeitem, handle)
    end while
    told.text += "|" + String(due.value, "yyyy-mm-dd") + "|" + String(day.value, "yyyy-mm-dd")
    told.text += "|" + price.text + "|" + month.text + "|" + pictured.text + "|" + String(level.position)
    date chosen
    days.GetSelectedDate(chosen)
    told.text += "|" + String(chosen, "yyyy-mm-dd") + "|" + String(paid.checked)
    told.text += "|" + String(bymail.checked) + "|" + String(byhand.checked) + "|" + bar.chosen() + "|"
end subroutine

type order from singlelineedit within form
    x = 40, y = 40, width = 800, height = 90
end type

event change
    case this.text
        when "begin"
            parent.begin()
        when "tell"
            parent.tell()
        when "heard"
            told.text = heard
            heard = ""
        when "many"
            integer i
            for i = 1 to 80
                towns[i] = "Town " + String(i)
            end for
            parent.fill()
        when "filled anew"
            parent.fill()
        when "filled one by one"
            parent.clear()
            parent.exchange(towns)
        when "other towns"
            parent.clear()
            parent.exchange(others)
        when "renamed"
            parent.rename()
        when "one more"
            parent.add("Aachen")
        when "one less"
            parent.remove()
        when "one comes and goes"
            parent.add("Aachen")
            parent.remove()
        when "assigned"
            parent.assign()
        when "asked"
            MessageBox("Towns", "Well?")
        when "menu"
            menu all = create menu, line = create menu
            line.text = "&Copy"
            all.item[1] = line
            all.PopMenu(100, 100)
        when "disabled"
            parent.enable(false)
            parent.enable(true)
        when "hidden"
            parent.show(false)
            parent.show(true)
        when "off"
            parent.enable(false)
        when "on"
            parent.enable(true)
    end case
end event

type told from statictext within form
    x = 900, y = 40, width = 2400, height = 90
end type

type fixed from dropdownlistbox within form
    x = 40, y = 200, width = 700, height = 600
end type

event selchange
    heard += "fixed "
end event

type free from dropdownlistbox within form
    x = 840, y = 200, width = 700, height = 600, allowediting = true
end type

type rows from listbox within form
    x = 40, y = 400, width = 700, height = 590
end type

event selchange
    heard += "rows "
end event

type marks from listbox within form
    x = 840, y = 400, width = 700, height = 590, multipleselection = true
end type

event selchange
    heard += "marks "
end event

type table from listview within form
    x = 40, y = 1000, width = 700, height = 590, view = listviewreport, checkboxes = true
end type

event itemchanged
    heard += "table " + String(index) + " "
end event

type tree from treeview within form
    x = 840, y = 1000, width = 700, height = 590, checkboxes = true
end type

event selchanged
    heard += "tree " + String(oldhandle) + " " + String(newhandle) + " "
end event

type due from datepicker within form
    x = 40, y = 1600, width = 700, height = 90
end type

type day from datepicker within form
    x = 840, y = 1600, width = 700, height = 90, allowediting = true
end type

type price from editmask within form
    x = 40, y = 1800, width = 700, height = 90, spin = true
    mask = "#,##0"
    maskdatatype = masknumeric
end type

type month from editmask within form
    x = 840, y = 1800, width = 700, height = 90, dropdowncalendar = true
    mask = "dd/mm/yyyy"
    maskdatatype = maskdate
end type

type pictured from dropdownpicturelistbox within form
    x = 1700, y = 200, width = 700, height = 600, sorted = true
end type

event selchange
    heard += "pictured "
end event

type level from htrackbar within form
    x = 1700, y = 400, width = 700, height = 150
end type

type days from monthcalendar within form
    x = 1700, y = 600, width = 1100, height = 700
end type

type paid from checkbox within form
    x = 1700, y = 1400, width = 400, text = "Paid"
end type

type bymail from radiobutton within form
    x = 2200, y = 1400, width = 400, text = "By mail"
end type

type byhand from radiobutton within form
    x = 2700, y = 1400, width = 400, text = "By hand"
end type

type bar from ribbonbar within form
    y = 2000, width = 3300
end type

event constructor
    long panel
    ribboncomboboxitem place
    ribbonspinitem number
    panel = insertpanellast(insertcategorylast("Home"), "Order")
    place = create ribboncomboboxitem
    place.label = "Place"
    placehandle = insertcomboboxlast(panel, place)
    place.allowedit = true
    kindhandle = insertcomboboxlast(panel, place)
    number = create ribbonspinitem
    number.label = "Count"
    number.allowedit = true
    counthandle = insertspinlast(panel, number)
end event

public subroutine fillbox (long handle)
    ribboncomboboxitem place
    integer i
    getcombobox(handle, place)
    while place.TotalItems() > 0
        place.DeleteItem(1)
    end while
    for i = 1 to UpperBound(towns)
        place.AddItem(towns[i])
    end for
    setcombobox(place)
end subroutine

public subroutine begin ()
    ribboncomboboxitem place
    ribbonspinitem number
    fillbox(placehandle)
    fillbox(kindhandle)
    getcombobox(placehandle, place)
    place.SelectItem(1)
    setcombobox(place)
    getcombobox(kindhandle, place)
    place.SelectItem(1)
    setcombobox(place)
    number = create ribbonspinitem
    getspin(counthandle, number)
    number.text = "5"
    setspin(number)
end subroutine

// Its fields, as they are.
public subroutine offer (boolean enabled, boolean visible)
    ribboncomboboxitem place
    ribbonspinitem number
    getcombobox(placehandle, place)
    place.enabled = enabled
    place.visible = visible
    setcombobox(place)
    getcombobox(kindhandle, place)
    place.enabled = enabled
    place.visible = visible
    setcombobox(place)
    number = create ribbonspinitem
    getspin(counthandle, number)
    number.enabled = enabled
    number.visible = visible
    setspin(number)
end subroutine

public function string chosen ()
    ribboncomboboxitem place, kind
    ribbonspinitem number
    getcombobox(placehandle, place)
    getcombobox(kindhandle, kind)
    number = create ribbonspinitem
    getspin(counthandle, number)
    return place.text + "|" + kind.text + "|" + number.text
end function
