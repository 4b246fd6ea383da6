global type form from window
    title = "Trees"
    width = 2600, height = 1900
    string wrong, told
    boolean refuses
end type

public subroutine is (string what, long got, long wanted)
    if got = wanted then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

public subroutine reads (string what, string got, string wanted)
    if got = wanted then return
    wrong = wrong + what + " gives '" + got + "', not '" + wanted + "'; "
end subroutine

// All labels in their order, those that belong to one behind it in brackets.
public function string all (treeview tree, long above)
    string texts
    treeviewitem found
    long item
    if above = 0 then item = tree.finditem(roottreeitem, 0) else item = tree.finditem(childtreeitem, above)
    while item > 0
        tree.getitem(item, found)
        texts = texts + found.label
        if found.children then texts = texts + "(" + all(tree, item) + ")"
        item = tree.finditem(nexttreeitem, item)
        if item > 0 then texts = texts + " "
    end while
    return texts
end function

public subroutine items ()
    treeviewitem it
    long nothing
    is("the first number", plants.insertitemlast(0, "Trees", 0), 1)
    is("insertitemlast", plants.insertitemlast(1, "Oak", 0), 2)
    is("insertitemfirst", plants.insertitemfirst(1, "Fir", 0), 3)
    is("insertitem", plants.insertitem(1, 3, "Elm", 0), 4)
    is("insertitem behind none", plants.insertitem(1, 0, "Never", 0), -1)
    is("insertitem behind one of others", plants.insertitem(0, 3, "Never", 0), -1)
    is("insertitemsort", plants.insertitemsort(0, "Flowers", 0), 5)
    is("in nothing", plants.insertitemlast(99, "Never", 0), -1)
    is("in nothing", plants.insertitemlast(-1, "Never", 0), -1)
    reads("all", all(plants, 0), "Flowers Trees(Fir Elm Oak)")

    it.label = "Rose"
    it.data = 4711
    it.bold = true
    it.selected = true
    it.pictureindex = 7
    it.statepictureindex = 2
    is("a structure", plants.insertitemlast(5, it), 6)
    is("getitem", plants.getitem(6, it), 1)
    reads("label", it.label, "Rose")
    nothing = it.data
    is("data", nothing, 4711)
    is("level", it.level, 2)
    is("itemhandle", it.itemhandle, 6)
    is("pictureindex", it.pictureindex, 7)
    is("statepictureindex", it.statepictureindex, 2)
    if not it.bold or it.selected or it.expanded or it.children then wrong = wrong + "states; "
    it.label = "Tulip"
    it.data = "yellow"
    is("setitem", plants.setitem(6, it), 1)
    plants.getitem(6, it)
    reads("label", it.label, "Tulip")
    reads("data", String(it.data), "yellow")
    is("getitem of none", plants.getitem(7, it), -1)
    is("setitem of none", plants.setitem(0, it), -1)
    is("getitem without data", plants.getitem(1, it), 1)
    if not IsNull(it.data) or not it.children then wrong = wrong + "without data; "
    SetNull(nothing)
    if not IsNull(plants.deleteitem(nothing)) then wrong = wrong + "null; "

    is("finditem", plants.finditem(parenttreeitem, 2), 1)
    is("finditem", plants.finditem(previoustreeitem, 2), 4)
    is("finditem of no child", plants.finditem(childtreeitem, 2), -1)
    told = ""
    is("selectitem", plants.selectitem(2), 1)
    reads("told", told, "?1 >1 1< ")
    is("current", plants.finditem(currenttreeitem, 0), 2)
    plants.getitem(2, it)
    if not it.selected or not it.hasfocus then wrong = wrong + "selected; "
    is("selectitem of none", plants.selectitem(44), -1)
    is("setdrophighlight", plants.setdrophighlight(5), 1)
    is("drophighlight", plants.finditem(drophighlighttreeitem, 0), 5)
    is("setdrophighlight", plants.setdrophighlight(0), 1)
    is("no drophighlight", plants.finditem(drophighlighttreeitem, 0), -1)

    is("sort", plants.sort(1, descending), 1)
    reads("sorted", all(plants, 0), "Flowers(Tulip) Trees(Oak Fir Elm)")
    is("sort by the event", plants.sort(1, userdefinedsort), 1)
    reads("sorted by length and letter", all(plants, 0), "Flowers(Tulip) Trees(Elm Fir Oak)")
    is("sort of none", plants.sort(77, ascending), -1)
    is("sortall", plants.sortall(0, descending), 1)
    reads("all sorted", all(plants, 0), "Trees(Oak Fir Elm) Flowers(Tulip)")
    plants.sorttype = ascending
    reads("sorted by the attribute", all(plants, 0), "Flowers(Tulip) Trees(Elm Fir Oak)")
    plants.insertitemlast(1, "Fig", 0)
    reads("into its place", all(plants, 1), "Elm Fig Fir Oak")

    told = ""
    is("deleteitem", plants.deleteitem(5), 1)
    reads("told", told, "-6Tulip -5Flowers ")
    is("deleteitem of none", plants.deleteitem(5), -1)
    is("deleteitem of none", plants.deleteitem(-1), -1)
    is("the last one freed", plants.insertitemlast(0, "Herbs", 0), 5)
    plants.sorttype = unsorted
end subroutine

public subroutine opening ()
    treeviewitem it
    told = ""
    is("expanditem", plants.expanditem(1), 1)
    is("expanditem again", plants.expanditem(1), 1)
    is("collapseitem", plants.collapseitem(1), 1)
    is("expanditem", plants.expanditem(1), 1)
    reads("told", told, "<1 <1< >1 1< ")
    is("expanditem of a leaf", plants.expanditem(2), -1)
    is("expanditem of none", plants.expanditem(88), -1)
    is("collapseitem of a leaf", plants.collapseitem(2), -1)

    it.label = "Mosses"
    it.children = true                       // filled when it opens
    long mosses = plants.insertitemlast(0, it)
    told = ""
    is("expanditem", plants.expanditem(mosses), 1)
    reads("filled", all(plants, mosses), "Peat")
    reads("told", told, "?6 >6 6< ")
    plants.deleteitem(plants.finditem(childtreeitem, mosses))
    plants.getitem(mosses, it)
    if it.children then wrong = wrong + "still has children; "
    plants.collapseitem(1)
    refuses = true
    is("a refused one", plants.expanditem(1), -1)
    refuses = false
    is("expandall", plants.expandall(1), 1)
    plants.getitem(1, it)
    if not it.expanded or not it.expandedonce then wrong = wrong + "expanded; "
end subroutine

public subroutine pictures ()
    treeviewitem it
    is("setlevelpictures", plants.setlevelpictures(2, 3, 4, 5, 6), 1)
    plants.getitem(2, it)
    is("pictureindex", it.pictureindex, 3)
    is("overlaypictureindex", it.overlaypictureindex, 6)
    plants.getitem(plants.insertitemlast(1, "Yew", 0), it)
    is("selectedpictureindex", it.selectedpictureindex, 4)
    is("statepictureindex", it.statepictureindex, 5)
    plants.getitem(1, it)
    is("of another level", it.pictureindex, 0)
    is("setlevelpictures", plants.setlevelpictures(0, 1, 1, 1, 1), -1)
    plants.setlevelpictures(2, 0, 0, 0, 0)
    is("deletepictures", plants.deletepictures(), -1)
    is("deletepicture", plants.deletepicture(1), -1)
    is("setoverlaypicture", plants.setoverlaypicture(1, 1), -1)
end subroutine

event open
    items()
    opening()
    pictures()
    plants.selectitem(1)
    told = ""
    found.text = "Wrong:" + wrong
end event

type plants from treeview within form
    width = 1200, height = 1500
    deleteitems = true, editlabels = true
end type

event sort
    treeviewitem a, b
    deleteitem(handle1)                      // is refused
    getitem(handle1, a)
    getitem(handle2, b)
    if Len(a.label) <> Len(b.label) then return Len(a.label) - Len(b.label)
    if a.label < b.label then return -1
    return 1
end event

event deleteitem
    treeviewitem it
    getitem(handle, it)
    told = told + "-" + String(handle) + it.label + " "
end event

event itempopulate
    treeviewitem it
    told = told + "?" + String(handle) + " "
    getitem(handle, it)
    if it.label = "Mosses" then insertitemlast(handle, "Peat", 0)
end event

event itemexpanding
    told = told + ">" + String(handle) + " "
    if refuses then return 1
end event

event itemexpanded
    told = told + String(handle) + "< "
end event

event itemcollapsing
    told = told + "<" + String(handle) + " "
end event

event itemcollapsed
    told = told + "<" + String(handle) + "< "
end event

event selchanged
    treeviewitem it
    getitem(newhandle, it)
    found.text = "Chosen " + it.label
end event

event endlabeledit
    if newtext = "bad" then return 1
    found.text = "Named " + newtext
end event

event clicked
    told = told + "click" + String(handle) + " "
end event

type found from commandbutton within form
    y = 1600, width = 2500
end type
