global type form from window
    title = "Methods"
    width = 2600, height = 1700
    string wrong
    long sorts
    boolean changes                          // its rows, when it is told of a choice
end type

public subroutine is (string what, long got, long wanted)
    if got = wanted then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

public subroutine reads (string what, string got, string wanted)
    if got = wanted then return
    wrong = wrong + what + " gives '" + got + "', not '" + wanted + "'; "
end subroutine

public function string all ()
    string texts
    long row
    for row = 1 to names.totalitems()
        texts = texts + names.text(row) + " "
    end for
    return texts
end function

public subroutine list_boxes ()
    long nothing
    is("rows from the attribute", names.totalitems(), 2)
    is("additem", names.additem("Pear"), 3)
    is("insertitem", names.insertitem("Fig", 2), 2)
    is("insertitem at the end", names.insertitem("Plum", 0), 5)
    is("insertitem beyond it", names.insertitem("Date", 99), 6)
    is("insertitem before all", names.insertitem("Never", -1), -1)
    reads("all", all(), "Apple Fig Banana Pear Plum Date ")
    is("deleteitem", names.deleteitem(1), 5)
    is("deleteitem of none", names.deleteitem(9), -1)
    is("finditem", names.finditem("p", 0), 3)
    is("finditem after one", names.finditem("p", 3), 4)
    is("selectitem by text", names.selectitem("pl", 0), 4)
    is("selectedindex", names.selectedindex(), 4)
    reads("selecteditem", names.selecteditem(), "Plum")
    is("state", names.state(4), 1)
    is("state of none", names.state(0), -1)
    is("selectitem of none", names.selectitem(0), 0)
    is("selectedindex of none", names.selectedindex(), -1)
    is("totalselected of one", names.totalselected(), -1)
    is("setstate of one", names.setstate(1, true), -1)
    SetNull(nothing)
    if not IsNull(names.deleteitem(nothing)) then wrong = wrong + "null; "
    is("in order", sorted.additem("b"), 1)
    is("in order", sorted.additem("A"), 1)
    is("insertitem in order", sorted.insertitem("c", 1), 3)
    is("reset", sorted.reset(), 1)
    is("nothing left", sorted.totalitems(), 0)
end subroutine

public subroutine folders ()
    string chosen
    reads("dirlist", String(names.dirlist("@FOLDER@/*.txt", 16, listed)), "true")
    reads("its rows", all(), "[..] [work] note.txt ")
    reads("its folder", listed.text, "@FOLDER@")
    names.selectitem(2)
    reads("dirselect of a folder", String(names.dirselect(chosen)) + " " + chosen, "true work\")
    names.selectitem(3)
    reads("dirselect of a file", String(names.dirselect(chosen)) + " " + chosen, "false note.txt")
end subroutine

public subroutine drop_downs ()
    is("rows of a drop-down", towns.totalitems(), 3)
    is("selectitem", towns.selectitem(2), 2)
    reads("its text", towns.text, "Oslo")
    is("selectitem by text", towns.selectitem("ro", 0), 3)
    reads("its text", towns.text, "Rome")
    is("selectitem of none", towns.selectitem("x", 0), 0)
    reads("its text", towns.text, "Rome")
    is("without an edit", towns.position(), -1)
    is("finditem", towns.finditem("P", 0), 1)
    is("insertitem", towns.insertitem("Bern", 1), 1)
    reads("text", towns.text(1), "Bern")
    spare.text = "Pa"
    reads("a text that one begins with", spare.text, "Pa")
    spare.text = "Paris"
    spare.text = "Zoo"
    reads("a text that there is not", spare.text, "Zoo")
    spare.text = "Paris"
    is("deleteitem", spare.deleteitem(1), 2)
    reads("without the chosen one", spare.text, "")
    spare.selectitem(2)
    spare.deleteitem(1)
    reads("after another one has gone", spare.text, "Rome")
    is("reset", spare.reset(), 1)
    reads("after reset", spare.text, "")

    typed.text = "abcdef"
    is("selecttext", typed.selecttext(2, 3), 3)
    is("position", typed.position(), 2)
    is("selectedlength", typed.selectedlength(), 3)
    reads("selectedtext", typed.selectedtext(), "bcd")
    is("replacetext", typed.replacetext("12345"), 5)
    reads("its text", typed.text, "a12345ef")
end subroutine

public subroutine views ()
    listviewitem row
    string text
    int width
    alignment side
    long number
    is("addcolumn", view.addcolumn("Name", left, 400), 1)
    is("addcolumn", view.addcolumn("Age", right, 300), 2)
    is("a side that is none", view.addcolumn("Age", justify, 300), -1)
    is("additem", view.additem("Dora~t31", 0), 1)
    is("additem", view.additem("Ann~t25", 0), 2)
    row.label = "Carl"
    row.data = 58
    is("additem", view.additem(row), 3)
    is("setitem", view.setitem(3, 2, "58"), 1)
    is("setitem of no column", view.setitem(3, 3, "58"), -1)
    is("getitem", view.getitem(1, 2, text), 1)
    reads("its text", text, "31")
    is("getitem", view.getitem(3, row), 1)
    reads("label", row.label, "Carl")
    number = row.data
    is("data", number, 58)
    is("getcolumn", view.getcolumn(2, text, side, width), 1)
    reads("title", text, "Age")
    if side <> right then wrong = wrong + "side; "
    is("setcolumn of none", view.setcolumn(3, "x", left, 1), -1)
    is("sort", view.sort(ascending), 1)
    view.getitem(1, 1, text)
    reads("first", text, "Ann")
    is("sort by column", view.sort(descending, 2), 1)
    view.getitem(1, 1, text)
    reads("first", text, "Carl")
    is("unsorted", view.sort(unsorted), -1)
    is("by the event", view.sort(userdefinedsort), 1)
    view.getitem(1, 1, text)
    reads("first", text, "Ann")
    is("finditem", view.finditem(0, "D", true, false), 3)
    is("finditem", view.finditem(0, "D", false, false), -1)
    is("deleteitem", view.deleteitem(1), 1)
    is("deleteitem of none", view.deleteitem(5), -1)
    is("deletecolumn", view.deletecolumn(2), 1)
    is("getitem beyond", view.getitem(1, 2, text), -1)
    is("totalitems", view.totalitems(), 2)
    view.sorttype = userdefinedsort
    is("into its place", view.additem("Bob", 0), 1)
    is("into its place", view.additem("Emma", 0), 4)
    is("into its place", view.additem("Cleo", 0), 3)
    is("a new label", view.setitem(2, 1, "Zoe"), 1)
    is("into its place, after another has changed", view.additem("Carla", 0), 2)
    reads("in order", labels(), "Bob Carla Cleo Dora Emma Zoe ")
    view.sorttype = ascending
    view.setitem(1, 1, "Yves")
    view.additem("Eva", 0)
    view.additem("Ben", 0)
    reads("in order", labels(), "Ben Carla Cleo Dora Emma Eva Yves Zoe ")
    view.sorttype = unsorted

    view.getitem(2, row)
    row.label = "Chosen"
    row.selected = true
    changes = true
    is("setitem with a structure", view.setitem(2, row), 1)
    is("setitem of no column", view.setitem(2, 5, row), -1)
    reads("changed while told of a choice", labels(), "Ann Chosen Dora Emma Eva Yves Zoe Last ")
    is("the chosen one", view.selectedindex(), 2)
    is("deleteitems", view.deleteitems(), 1)
    is("totalitems", view.totalitems(), 0)
end subroutine

public function string labels ()
    string texts, label
    long row
    for row = 1 to view.totalitems()
        view.getitem(row, 1, label)
        texts = texts + label + " "
    end for
    return texts
end function

event open
    list_boxes()
    folders()
    drop_downs()
    views()
    found.text = "Wrong:" + wrong
end event

type names from listbox within form
    width = 500, height = 400
    item = {"Apple", "Banana"}
end type

type sorted from listbox within form
    x = 600, width = 500, height = 400
    sorted = true
end type

type towns from dropdownlistbox within form
    x = 1200, width = 500, height = 400
    item = {"Paris", "Oslo", "Rome"}
end type

event selchange
    found.text = "Chosen " + text
end event

type spare from dropdownlistbox within form
    visible = false
    item = {"Paris", "Oslo", "Rome"}
end type

type typed from dropdownlistbox within form
    x = 1800, width = 500, height = 400
    allowediting = true
end type

type view from listview within form
    y = 600, width = 1500, height = 700
    view = listviewreport
end type

event itemchanged
    if not changes or not selected then return
    changes = false
    is("deleteitem in it", deleteitem(3), 1)
    is("deleteitem before the chosen one", deleteitem(1), 1)
    is("insertitem in it", insertitem(1, "Ann", 0), 1)
    is("additem in it", additem("Last", 0), 8)
    is("addcolumn in it", addcolumn("Town", left, 200), 2)
    is("setitem in it", setitem(1, 2, "Oslo"), 1)
end event

event sort
    string a, b
    deleteitem(1)
    getitem(index1, 1, a)
    getitem(index2, 1, b)
    if a < b then return -1
    if a > b then return 1
    return 0
end event

type found from commandbutton within form
    y = 1500, width = 2500
end type

type listed from statictext within form
end type
