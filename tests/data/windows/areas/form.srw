global type form from window
    title = "Areas"
    width = 2600, height = 1900
    string wrong
    address first, second, many[]
    loner alone
end type

public subroutine is (string what, long got, long wanted)
    if got = wanted then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

public subroutine reads (string what, string got, string wanted)
    if got = wanted then return
    wrong = wrong + what + " gives '" + got + "', not '" + wanted + "'; "
end subroutine

public subroutine opens_and_closes ()
    long empty
    dragobject any_control
    reads("told when the window opens", told, "made name ")
    is("control[]", UpperBound(control), 2)
    told = ""
    is("openuserobject", openuserobject(first, 100, 400), 1)
    reads("told", told, "made name ")
    is("its place", first.x, 101)
    is("its place", first.y, 400)
    is("control[]", UpperBound(control), 3)
    if control[3] <> first then wrong = wrong + "control[3]; "
    is("openuserobject again", openuserobject(first), -1)
    told = ""
    is("with a parameter", openuserobjectwithparm(second, "X", 100, 700), 1)
    reads("told", told, "madeX name ")
    is("by its class", openuserobject(any_control, "address"), 1)
    reads("its class", any_control.ClassName(), "address")
    is("its place", any_control.x, 0)
    is("closeuserobject", closeuserobject(any_control), 1)
    if IsValid(any_control) then wrong = wrong + "still valid; "
    is("closeuserobject of none", closeuserobject(any_control), -1)
    is("a button", openuserobject(alone, 1200, 400), 1)
    alone.text = "Alone"
    is("one in another", home.openuserobject(any_control, "address"), 1)
    is("its control[]", UpperBound(home.control), 3)
    told = ""
    is("closeuserobject", closeuserobject(first), 1)
    reads("told", told, "goneName ")
    is("control[]", UpperBound(control), 4)
    if control[4] <> alone then wrong = wrong + "control[4]; "
    destroy any_control
    SetNull(empty)
    if not IsNull(openuserobject(first, 1, empty)) then wrong = wrong + "null; "
end subroutine

public subroutine opens_many ()
    long i, round
    for round = 1 to 3
        for i = 1 to 200
            openuserobject(many[i], i * 2, 900)
        end for
        is("control[]", UpperBound(control), 204)
        for i = 200 to 1 step -1
            closeuserobject(many[i])
        end for
    end for
    is("control[]", UpperBound(control), 4)
end subroutine

event open
    opens_and_closes()
    opens_many()
    found.text = "Wrong:" + wrong
end event

type home from address within form
    x = 100, y = 100
end type

type found from commandbutton within form
    y = 1600, width = 2500
end type
