// What scripts can ask about values and objects.
type point from structure
    long x
end type

type part from nonvisualobject within inspection
end type

type holder from nonvisualobject
    string text = "some"
    decimal amount = 1.5
    long list[] = {1, 2}
    any held
    holder other
end type

global type inspection from application
end type

public subroutine test_class_names ()
    nonvisualobject general = create holder
    holder unmade, emptied = null, several[]
    any held = general
    point place
    ClassName(general)                                              // => holder
    general.ClassName()                                             // => holder
    ClassName(held)                                                 // => holder
    ClassName(place)                                                // => point
    ClassName(emptied)                                              // => null string
    ClassName(unmade)                                               // => error 2
    ClassName(several)                                              // => ""
    ClassName(iconstop)                                             // => ""
    ClassName(Long(5))                                              // => string long
    ClassName(Char(65))                                             // => string character
    ClassName(Today())                                              // => string date
    SizeOf("abc")                                                   // => long 0
    SizeOf(null)                                                    // => null long
end subroutine

public subroutine test_relations ()
    holder one = create holder
    runtimeerror problem = create runtimeerror
    point place
    this.TypeOf() = objectapplication                               // => true
    one.TypeOf() = objectnonvisualobject                            // => true
    place.TypeOf() = objectstructure                                // => true
    IsNull(problem.TypeOf())                                        // => true
    GetApplication() = this                                         // => true
    GetApplication().ClassName()                                    // => inspection
    IsValid(one.GetParent())                                        // => false
    part = create part
    part.GetParent() = this                                         // => true
end subroutine

public subroutine test_bounds_of_arrays_in_any ()
    long table[-1 to 3, 7]
    holder one = create holder
    any held = table, text = "abc", nothing = null
    LowerBound(held)                                                // => long -1
    UpperBound(held)                                                // => long 3
    UpperBound(held, 2)                                             // => long 7
    UpperBound(held, 3)                                             // => long -1
    LowerBound(held, 0)                                             // => long -1
    UpperBound(held, null)                                          // => null long
    UpperBound(text)                                                // => long -1
    UpperBound(nothing)                                             // => null long
    one.held = one.list
    LowerBound(one.held)                                            // => long 1
    UpperBound(one.held)                                            // => long 2
end subroutine

public subroutine test_variables_become_null ()
    long number = 5, list[] = {1, 2}
    double fraction = 1.5
    decimal{2} money
    string text = "a" + String(number), texts[] = {"a", "b"}
    blob data = Blob(text)
    date day = Today()
    any held = text
    holder one = create holder, same = one
    SetNull(money)
    SetNull(number)                                                 // => integer 1
    SetNull(fraction) + SetNull(text) + SetNull(data) + SetNull(day) // => 4
    SetNull(held) + SetNull(list) + SetNull(texts[1]) + SetNull(one) // => 4
    number + 1                                                      // => null long
    fraction                                                        // => null double
    text                                                            // => null string
    data                                                            // => null blob
    day                                                             // => null date
    IsNull(held) and IsNull(list) and IsNull(one)                   // => true
    texts[1]                                                        // => null string
    texts[2]                                                        // => b
    IsValid(same)                                                   // => true
    list = {7}
    UpperBound(list)                                                // => long 1
    money = 1.239
    money                                                           // => decimal 1.24
    held = 5
    held + 1                                                        // => 6
end subroutine

public subroutine test_fields_become_null ()
    holder one = create holder
    one.other = create holder
    one.held = one.list
    SetNull(one.list[2])
    one.list[2]                                                     // => null long
    SetNull(one.text) + SetNull(one.amount) + SetNull(one.list)     // => 3
    SetNull(one.held) + SetNull(one.other)                          // => 2
    one.text                                                        // => null string
    one.amount                                                      // => null decimal
    IsNull(one.list) and IsNull(one.held) and IsNull(one.other)     // => true
end subroutine
