// Calls of a shared object, which calls back.
global type calls from nonvisualobject
    worker far
    listener near
end type

shared long items[]

public subroutine replace_items ()
    items = {4, 5, 6}
    if IsValid(near.spare) then destroy near.spare
end subroutine

public subroutine test_start ()
    SharedObjectRegister("worker", "far") = tracesuccess // => true
    SharedObjectGet("far", far) = tracesuccess // => true
    near = create listener
    near.partner = far
    far.kept = near
    ClassName(far) // => worker
end subroutine

public subroutine test_int ()
    int first = -32768
    int second = 7
    int variable = first
    far.swap_int(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_int(variable, second)) // => false
    IsNull(far.swap_int(variable, first)) and variable = first // => true
end subroutine

public subroutine test_uint ()
    uint first = 65535
    uint second = 7
    uint variable = first
    far.swap_uint(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_uint(variable, second)) // => false
    IsNull(far.swap_uint(variable, first)) and variable = first // => true
end subroutine

public subroutine test_byte ()
    byte first = 255
    byte second = 7
    byte variable = first
    far.swap_byte(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_byte(variable, second)) // => false
    IsNull(far.swap_byte(variable, first)) and variable = first // => true
end subroutine

public subroutine test_long ()
    long first = -2147483647
    long second = 7
    long variable = first
    far.swap_long(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_long(variable, second)) // => false
    IsNull(far.swap_long(variable, first)) and variable = first // => true
end subroutine

public subroutine test_ulong ()
    ulong first = 4294967295
    ulong second = 7
    ulong variable = first
    far.swap_ulong(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_ulong(variable, second)) // => false
    IsNull(far.swap_ulong(variable, first)) and variable = first // => true
end subroutine

public subroutine test_longptr ()
    longptr first = 5000000001
    longptr second = 6000000002
    longptr variable = first
    far.swap_longptr(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_longptr(variable, second)) // => false
    IsNull(far.swap_longptr(variable, first)) and variable = first // => true
end subroutine

public subroutine test_longlong ()
    longlong first = 9007199254740993
    longlong second = -9007199254740993
    longlong variable = first
    far.swap_longlong(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_longlong(variable, second)) // => false
    IsNull(far.swap_longlong(variable, first)) and variable = first // => true
end subroutine

public subroutine test_real ()
    real first = 1.5
    real second = 2.5
    real variable = first
    far.swap_real(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_real(variable, second)) // => false
    IsNull(far.swap_real(variable, first)) and variable = first // => true
end subroutine

public subroutine test_double ()
    double first = 1e300
    double second = 0.125
    double variable = first
    far.swap_double(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_double(variable, second)) // => false
    IsNull(far.swap_double(variable, first)) and variable = first // => true
end subroutine

public subroutine test_decimal ()
    decimal first = 12345678901234567890.125
    decimal second = 0.001
    decimal variable = first
    far.swap_decimal(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_decimal(variable, second)) // => false
    IsNull(far.swap_decimal(variable, first)) and variable = first // => true
end subroutine

public subroutine test_boolean ()
    boolean first = true
    boolean second = false
    boolean variable = first
    far.swap_boolean(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_boolean(variable, second)) // => false
    IsNull(far.swap_boolean(variable, first)) and variable = first // => true
end subroutine

public subroutine test_char ()
    char first = 'ä'
    char second = 'z'
    char variable = first
    far.swap_char(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_char(variable, second)) // => false
    IsNull(far.swap_char(variable, first)) and variable = first // => true
end subroutine

public subroutine test_string ()
    string first = "Grüße"
    string second = ""
    string variable = first
    far.swap_string(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_string(variable, second)) // => false
    IsNull(far.swap_string(variable, first)) and variable = first // => true
end subroutine

public subroutine test_blob ()
    blob first = Blob("old")
    blob second = Blob("newer")
    blob variable = first
    far.swap_blob(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_blob(variable, second)) // => false
    IsNull(far.swap_blob(variable, first)) and variable = first // => true
end subroutine

public subroutine test_date ()
    date first = Date("2026-12-24")
    date second = Date("1999-01-02")
    date variable = first
    far.swap_date(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_date(variable, second)) // => false
    IsNull(far.swap_date(variable, first)) and variable = first // => true
end subroutine

public subroutine test_time ()
    time first = Time("18:30:00")
    time second = Time("01:02:03")
    time variable = first
    far.swap_time(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_time(variable, second)) // => false
    IsNull(far.swap_time(variable, first)) and variable = first // => true
end subroutine

public subroutine test_datetime ()
    datetime first = DateTime(Date("2026-12-24"), Time("18:30:00"))
    datetime second = DateTime(Date("1999-01-02"), Time("01:02:03"))
    datetime variable = first
    far.swap_datetime(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_datetime(variable, second)) // => false
    IsNull(far.swap_datetime(variable, first)) and variable = first // => true
end subroutine

public subroutine test_enumeration ()
    tracestatus first = sharedobjectexists
    tracestatus second = tracesuccess
    tracestatus variable = first
    far.swap_status(variable, second) = first and variable = second // => true
    second = null
    IsNull(far.swap_status(variable, second)) // => false
    IsNull(far.swap_status(variable, first)) and variable = first // => true
end subroutine

public subroutine test_enumeration_of_the_program ()
    mood variable = mood.angry, nothing = null
    far.swap_mood(variable, mood.calm) = mood.angry and variable = mood.calm // => true
    far.humour = mood.angry
    variable = far.humour
    IsNull(far.swap_mood(variable, nothing)) // => false
    IsNull(variable) // => true
end subroutine

public subroutine test_called_back_each_time ()
    Len(near.heard) // => 54
    near.heard = ""
    near.countdown(50) // => 50
end subroutine

public subroutine test_declared_places_stay ()
    decimal{2} money = 1
    far.swap_decimal(money, 2.345)
    money // => decimal 2.35
end subroutine

public subroutine test_any ()
    any variable = null, nothing = null
    IsNull(far.swap_any(variable, 2.5)) // => true
    far.swap_any(variable, "text") // => decimal 2.5
    far.swap_any(variable, 1e2) // => string text
    far.swap_any(variable, Blob("b")) // => double 100
    far.swap_any(variable, near) = Blob("b") // => true
    listener back = variable
    back = near // => true
    long numbers[] = {1, 2}
    far.swap_any(variable, numbers)
    numbers = far.swap_any(variable, nothing)
    numbers[2] // => 2
    IsNull(variable) // => true
end subroutine

public subroutine test_arrays ()
    any variable[], mixed[]
    long inner[] = {7, 8}
    mixed = {1, "two", 3.5}
    mixed[4] = null
    mixed[5] = inner
    far.swap_anys(variable, mixed)
    variable[2] // => string two
    variable[3] // => decimal 3.5
    IsNull(variable[4]) // => true
    inner = variable[5]
    inner[2] // => 8
    string names[] = {"a", "b"}
    names[1] = null
    far.names = names
    IsNull(far.names[1]) and far.names[2] = "b" // => true
    long table[0 to 2, 2]
    table[2, 2] = 9
    far.corner(table) // => 9
    table[0, 1] // => 5
end subroutine

public subroutine test_structures_are_copied ()
    point variable, value, old, all[], given[]
    variable.x = 1
    value.label = "new"
    value.weight = 1.25
    value.picture = Blob("picture")
    value.steps = {1, 2, 3}
    value.extra = variable
    value.owner = near
    old = far.swap_point(variable, value)
    old.x // => 1
    variable.label + String(variable.weight) + String(variable.picture) // => new1.25picture
    variable.steps[3] // => 3
    variable.owner = near // => true
    old = variable.extra
    old.x // => 1
    given[2] = value
    far.swap_points(all, given)
    all[2].label + all[3].label // => newmore
    far.read_secret(far.own_secret()) // => 42
end subroutine

public subroutine test_objects_travel_by_reference ()
    listener variable = create loud_listener
    listener old = far.swap_listener(variable, near)
    variable = near // => true
    ClassName(old) // => loud_listener
    far.is_me(far) // => true
    listener made = far.make_listener()
    made.hear("there")
    made.heard // => there
    listener nobody
    far.swap_listener(made, nobody).heard // => there
    IsValid(made) // => false
    listener all[]
    near.heard = ""
    old.heard = ""
    all[1] = old
    all[2] = near
    far.tell_all(all)
    all[3].hear("x")
    GarbageCollect()
    old.heard + near.heard + all[3].heard // => 12X
    far.swap_any(far.anything, create transaction) // fails 77
end subroutine

public subroutine test_proxy_passed_to_a_third_session ()
    worker third
    SharedObjectRegister("worker", "third")
    SharedObjectGet("third", third)
    near.heard = ""
    far.pass_on(third, near)
    long number
    third.swap_long(number, 1)
    near.heard // => .
    third.kept = near // => true
    third.kept = far.make_listener()
    third.kept.hear("far")
    third.kept.heard // => far
    far.shows_colors(third) // => true
    SharedObjectUnregister("third")
end subroutine

public subroutine test_fields ()
    far.text + far.text // => firstfirst
    far.both(far.text) // => firstfirst
    far.text += "!"
    far.swap_string(far.text, "second") // => first!
    far.text // => second
    far.count = 5
    far.count++
    far.count *= 2
    far.count // => 12
    far.price = 1.005
    far.price // => decimal 1.01
    far.ratio = 0.5
    far.ratio // => double 0.5
    far.data = Blob("data")
    String(far.data) // => data
    far.shade = sharedobjectexists
    far.shade = sharedobjectexists // => true
    far.anything = "any"
    far.anything // => string any
    far.anything = 2.5
    far.anything // => decimal 2.5
    far.text = null
    IsNull(far.text) // => true
    SetNull(far.count)
    SetNull(far.data)
    IsNull(far.count) and IsNull(far.data) // => true
    far.names = null
    IsNull(far.names) // => true
    far.count = 0
    point place
    place.label = "here"
    far.place = place
    far.place.label + far.place.label // => herehere
end subroutine

public subroutine test_items_of_fields ()
    far.numbers = {1, 2}
    far.numbers[3] = 30
    far.numbers[1] += 9
    far.swap_long(far.numbers[2], 20) // => 2
    far.numbers[1] + far.numbers[2] + far.numbers[3] // => 60
    far.names = {"a", "b"}
    far.names[2] += "c"
    far.names[1] + far.names[2] // => abc
end subroutine

public subroutine test_items_with_a_class ()
    point place
    place.x = 3
    far.places[2] = place
    place = far.places[2]
    place.x // => 3
    near.heard = ""
    far.hearers[1] = near
    far.hearers[1].hear("there")
    near.heard // => there
end subroutine

public subroutine test_array_replaced_under_its_item ()
    items = {1, 2, 3}
    far.renew(items[2], this)
    items[2] // => 5
end subroutine

public subroutine test_object_destroyed_under_its_field ()
    near.spare = create listener
    far.renew(near.spare.number, this) // fails 2
    IsValid(near.spare) // => false
end subroutine

public subroutine test_error_reaches_the_caller ()
    long number = 8
    string words = "as before"
    try
        far.divide(number, words, 0)
    catch (dividebyzeroerror e)
        e.routinename + " " + e.objectname + " " + String(e.number) // => divide worker 1
    end try
    try
        far.refuse(words)
    catch (problem p)
        p.reason + String(p.place.x) // => no3
    end try
    words + String(number) // => as before8
    far.relay_failure() // fails 1
    far.throw_transaction() // fails 35
    far.divide(number, words, 1)
    words + String(number) // => changed1
end subroutine

public subroutine test_by_name_and_events ()
    nonvisualobject unknown = far
    unknown.dynamic is_me(far) // => true
    far.count = 0
    unknown.dynamic add(2.0)
    far.event poked(3)
    far.event unscripted()
    far.count // => 5
    unknown.dynamic missing() // fails 65
    unknown.dynamic hidden() // fails 83
end subroutine

public subroutine test_posted_calls ()
    far.count = 0
    far.post add(0)
    far.post add(1)
    far.post dynamic add(1)
    while far.count < 2
    end while
    far.count // => 2
    near.heard = ""
    far.post tell_later(near)
    while near.heard = ""
        Yield()
    end while
    near.heard // => later
end subroutine
