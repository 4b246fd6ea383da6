global type form from window
    title = "Searching"
    width = 2800, height = 2400
    long placehandle
end type

event open
    string names[] = {"France", "Peru", "Spain", "Sweden", "Switzerland"}
    gridletchild lands
    long i
    guests.GetChild("land", lands)
    for i = 1 to 5
        labels.AddItem(names[i], 0)
        tree.InsertItemLast(0, names[i], 0)
        lands.SetItem(lands.InsertRow(0), "name", names[i])
    end for
    guests.InsertRow(0)
end event

public function string chosen (string which)
    listviewitem label
    treeviewitem leaf
    ribboncomboboxitem place
    case which
        when "labels"
            labels.GetItem(labels.SelectedIndex(), label)
            return label.label
        when "tree"
            tree.GetItem(tree.FindItem(currenttreeitem, 0), leaf)
            return leaf.label
        when "guests"
            return guests.GetItemString(1, "land")
        when "bar"
            bar.GetComboBox(placehandle, place)
            return place.text
    end case
    return list.SelectedItem()
end function

type order from singlelineedit within form
    x = 40, y = 40, width = 800, height = 90
end type

event change
    gridletchild lands
    case text
        when "forget Sweden"
            guests.GetChild("land", lands)
            lands.DeleteRow(lands.Find("name = 'Sweden'", 1, 5))
        else
            told.text = parent.chosen(text)
    end case
end event

type told from statictext within form
    x = 900, y = 40, width = 800, height = 90
end type

type list from listbox within form
    x = 40, y = 200, width = 800, height = 400
    item = {"France", "Peru", "Spain", "Sweden", "Switzerland"}
end type

type fixed from dropdownlistbox within form
    x = 900, y = 200, width = 800, height = 400
    item = {"France", "Peru", "Spain", "Sweden", "Switzerland"}
end type

type labels from listview within form
    x = 40, y = 700, width = 800, height = 500
    view = listviewlist
end type

type tree from treeview within form
    x = 900, y = 700, width = 800, height = 500
end type

type guests from gridlet within form
    x = 40, y = 1300, width = 1700, height = 400
    gridletname = "guests"
end type

type bar from ribbonbar within form
    y = 1900, width = 2700
end type

event constructor
    ribboncomboboxitem place
    place = create ribboncomboboxitem
    place.label = "Place"
    place.additem("France")
    place.additem("Peru")
    place.additem("Spain")
    place.additem("Sweden")
    place.additem("Switzerland")
    placehandle = insertcomboboxlast(insertpanellast(insertcategorylast("Home"), "Order"), place)
end event
