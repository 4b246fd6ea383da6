shared string common = null

type nulls from nonvisualobject
    string text = null, texts[] = {"a", null}
    double number = null
    longlong wide = null
    decimal{2} amount = null
    date day = null
    blob bytes = null
    long whole = null, set = 5
    any anything = null
    constant string nothing = null
end type

type heir from nulls
end type

type turned from nulls
    string text = "set"
    long set = null
end type

global type starting_null from nonvisualobject
end type

public subroutine test_every_type ()
    nulls it = create heir
    IsNull(common) and IsNull(it.text) and IsNull(it.texts[2]) and IsNull(nulls.nothing)  // => true
    IsNull(it.number) and IsNull(it.wide) and IsNull(it.amount) and IsNull(it.whole)      // => true
    IsNull(it.day) and IsNull(it.bytes) and IsNull(it.anything)                           // => true
    it.amount = 1.005
    it.amount                                // => decimal 1.01
end subroutine

public subroutine test_declared_again ()
    nulls it = create turned
    it.text                                  // => set
    it.set                                   // => null long
end subroutine
