global type form from window
    title = "Pages"
    width = 2600, height = 1900
    string wrong, seen
    boolean refuses
    customer extra
end type

public subroutine is (string what, long got, long wanted)
    if got = wanted then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

public subroutine reads (string what, string got, string wanted)
    if got = wanted then return
    wrong = wrong + what + " gives '" + got + "', not '" + wanted + "'; "
end subroutine

public function string titles (tab book)
    string all
    long i
    for i = 1 to UpperBound(book.control)
        if i = book.selectedtab then all = all + "*"
        all = all + Left(book.control[i].text, 3) + " "
    end for
    return all
end function

event open
    reads("told", told, "+one(ok)+two")
    told = ""
    reads("those on demand", titles(late), "*A B ")
    if late.a.pagecreated() then wrong = wrong + "too early; "
end event

public subroutine compare ()
    userobject page
    reads("told when it shows", told, "1>1 +a(x)later1 ")
    told = ""
    if not late.a.pagecreated() or late.b.pagecreated() then wrong = wrong + "created; "
    is("createpage", late.b.createpage(), 1)
    is("createpage again", late.b.createpage(), -1)
    reads("told", told, "+b")

    told = ""
    is("opentab", book.opentab(extra, 2), 1)
    reads("titles", titles(book), "*One Cus Two ")
    reads("told", told, "+customer(name)")
    told = ""
    is("opentab of a class", book.opentab(page, "orders", 0), 1)
    reads("titles", titles(book), "*One Cus Two Ord ")
    is("opentabwithparm", book.opentabwithparm(page, 5, "orders", 99), 1)
    is("parameter", message.doubleparm, 5)
    is("closetab", book.closetab(page), 1)
    told = ""
    is("selecttab", book.selecttab(3), 1)
    is("selecttab by class", book.selecttab("ORDERS"), 1)
    is("selecttab by page", book.selecttab(extra), 1)
    reads("told", told, "1>3 3>4 4>2 ")
    is("selecttab of none", book.selecttab(0), -1)
    is("selecttab of none", book.selecttab("nobody"), -1)
    is("movetab", book.movetab(1, 3), 1)
    reads("moved", titles(book), "*Cus One Two Ord ")
    is("movetab to the end", book.movetab(1, 9), 1)
    reads("moved", titles(book), "One Two Ord *Cus ")
    is("movetab of none", book.movetab(7, 1), -1)
    refuses = true
    is("a refused one", book.selecttab(1), -1)
    book.selectedtab = 2
    is("a refused one", book.selectedtab, 4)
    refuses = false
    book.selectedtab = 9
    is("selectedtab of none", book.selectedtab, 4)
    book.selectedtab = 2
    reads("selectedtab", titles(book), "One *Two Ord Cus ")
    told = ""
    is("closetab of another", late.closetab(extra), -1)
    is("closetab", book.closetab(extra), 1)
    reads("told", told, "-customer")
    is("closetab of the one that shows", book.closetab(book.two), 1)
    reads("the next", titles(book), "One *Ord ")
    reads("the next when it is told", seen, "One *Ord ")
    book.one.visible = false
    is("selecttab", book.selecttab(1), 1)
    book.one.visible = true
    told = ""
    is("tabtriggerevent", book.tabtriggerevent("hello"), 1)
    reads("told", told, "hello")
    is("tabtriggerevent of none", book.tabtriggerevent("nothing"), -1)
    is("pages", UpperBound(book.control), 2)
    found.text = "Wrong:" + wrong
end subroutine

type book from tab within form
    width = 1200, height = 700
end type

event selchanging
    if refuses then return 1
end event

event selchanged
    told = told + String(oldindex) + ">" + String(newindex) + " "
    seen = titles(book)
end event

type one from userobject within book
    text = "One"
end type

event constructor
    told = told + "+one"
end event

event hello ()
    told = told + "hello"
end event

type ok from commandbutton within one
    x = 40, y = 40, text = "OK"
end type

event constructor
    told = told + "(ok)"
end event

type two from userobject within book
    text = "Two"
end type

event constructor
    told = told + "+two"
end event

type ready from commandbutton within two
    x = 40, y = 240, text = "Ready"
end type

type late from tab within form
    x = 1300, width = 1200, height = 700
    createondemand = true
end type

event selchanged
    told = told + "later" + String(newindex) + " "
end event

type a from userobject within late
    text = "A"
end type

event constructor
    told = told + "+a"
end event

type x_button from commandbutton within a
    text = "X"
end type

event constructor
    told = told + "(x)"
end event

type b from userobject within late
    text = "B"
end type

event constructor
    told = told + "+b"
end event

type found from commandbutton within form
    y = 1600, width = 2500
    text = "Check"
end type

event clicked
    compare()
end event
