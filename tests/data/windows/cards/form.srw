// Rows on one page of a tab, and a button on another.
global type form from window
    title = "Cards"
    width = 1600, height = 1000
end type

event open
    book.rows.names.InsertRow(0)
    book.rows.names.SetItem(1, "name", "Ada")
end event

type book from tab within form
    width = 1500, height = 800
end type

type rows from userobject within book
    text = "Rows"
end type

type names from gridlet within rows
    width = 1300, height = 500, gridletname = "names"
end type

type others from userobject within book
    text = "Others"
end type

type other from commandbutton within others
    text = "Other"
end type

type note from multilineedit within others
    x = 20, y = 200, width = 700, height = 300
end type

type letter from richtextedit within others
    x = 740, y = 200, width = 700, height = 300
end type
