// When the destructor of a field's former object empties the array that the field's structure lies in, the
// structure lasts until the assignment is done.
type marked from nonvisualobject
    string name
end type

type pair from structure
    marked first, second
    marked more[]
end type

shared string seen
shared pair pairs[]

shared marked members[], couple[2]

on marked.destroy
    pair none[]
    marked others[]
    if name = "z" then
        others[3] = this
        members = others
        members = null
        couple = others
    end if
    seen += name
    if name = "a" then pairs = none
    seen += "."
end on

global type emptiedarrays from nonvisualobject
end type

private function marked named (string name)
    marked made
    made = create marked
    made.name = name
    return made
end function

private subroutine fill (string first)
    pairs[1].first = named(first)
    pairs[1].second = named("b")
    pairs[1].more[1] = named("c")
    pairs[2].first = named("d")
    pairs[2].more[1] = named("e")
    seen = ""
end subroutine

public subroutine test_former_objects ()
    long i, k = 1
    marked none[]
    for i = 1 to 3
        fill("a")
        pairs[k].first = pairs[k + 1].first
        seen                                // => ae..d.b.c.
        fill("b")
        pairs[1].more[1] = named("a")
        seen = ""
        pairs[k].more[1] = pairs[k + 1].first
        seen                                // => ae..b.b.d.
        fill("b")
        pairs[1].more[1] = named("a")
        seen = ""
        pairs[k].more = pairs[k + 1].more
        seen                                // => ad..b.b.e.
    end for
end subroutine

public subroutine test_arrays_that_their_items_replace ()
    long i
    couple[1] = named("z")
    couple[2] = named("d")
    seen = ""
    couple = null
    seen                                    // => z.d.
    for i = 1 to 3
        members = {named("b"), named("z"), named("c")}
        seen = ""
        members = null
        seen + String(IsNull(members))      // => b.z.c.true
    end for
end subroutine
