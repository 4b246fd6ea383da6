shared string told
shared nonvisualobject kept[]

type plain from nonvisualobject
end type

event constructor
    told += "plain "
end event

event destructor
    told += "gone"
end event

event weighed (long grams, ref string note)
    note += String(grams)
end event

event priced (decimal{2} amount, ref string note)
end event

event type long[] listed ()
end event

type heir from plain
end type

event constructor
    call super::constructor
    told += "heir "
end event

event weighed
    grams *= 2
    call super::weighed
end event

event listed
    return {3, 4}
end event

event priced
    note = String(amount)
end event

type own_way from nonvisualobject
end type

on own_way.create
    told += "before "
    event constructor()
end on

type own_way_heir from own_way
end type

event constructor
    told += "once"
end event

global type events from nonvisualobject
end type

public subroutine test_constructors_run_once ()
    nonvisualobject it = create heir
    destroy it
    told                                     // => plain heir gone
    told = ""
    it = create own_way_heir
    told                                     // => before once
end subroutine

public subroutine test_parameters_of_inherited_events ()
    heir it = create heir
    string note = "g"
    it.event weighed(21, note)
    note                                     // => g42
    it.event priced(1.005, note)
    note                                     // => 1.01
    UpperBound(it.event listed())            // => 2
end subroutine

public subroutine test_hidden_variables_keep_no_object ()
    told = ""
    kept[1] = create plain
    kept[1] = null
    told                                     // => plain gone
end subroutine
