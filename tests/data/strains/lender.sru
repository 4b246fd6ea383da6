// Copies, loans and ends of arrays and structures, any allocation of which may fail.
type thing from nonvisualobject
    long number
    string name
end type

type row from structure
    long x
    string name
    decimal{2} price
    string words[]
    thing owner
end type

global type lender from nonvisualobject
    row rows[]
    thing things[]
    string names[]
end type

public subroutine disturb ()
    row fresh
    fresh.name = "another one"
    rows[2] = fresh
    names[1] = "changed"
    things[1] = create thing
end subroutine

public function string look (row r[], thing t[], string n[])
    disturb()
    return r[2].name + String(t[1].number) + n[1] + r[1].words[2]
end function

public function string once ()
    row local, others[], none[]
    thing some[], nothing[]
    long i
    string result
    rows = none
    things = nothing
    for i = 1 to 6
        local.x = i
        local.name = "row " + String(i)
        local.price = i / 10.0
        local.words = {"a", "b" + String(i)}
        rows[i] = local
        things[i] = create thing
        things[i].number = i
        things[i].name = "thing"
        rows[i].owner = things[i]
    end for
    names = {"one", "two"}
    others = rows
    others[3] = others[1]
    some = things
    some[2] = some[1]
    result = look(rows, things, names)
    rows = others
    things = some
    return result + rows[3].name + String(things[2].number) + String(UpperBound(rows)) + rows[4].owner.name
end function
