// The tests of shared objects, with the far object in a session of a server.

// Goes on after a failure.
type heedless from connection
end type

event error
    action = exceptionignore
end event

type ending_listener from listener
end type

public subroutine hear (string text)
    destroy partner
end subroutine

global type calls from nonvisualobject
    connectionlistener door
    connection link
    worker far
    listener near
end type

shared long items[]

public subroutine finish ()
    link.disconnectserver()
    door.stoplistening()
end subroutine

public subroutine test_start ()
    door = create connectionlistener
    door.drivernameset("@DRIVER@")
    door.applicationnameset("@NAME@")
    door.startlistening() // => 0
    link = create connection
    link.drivernameset("@DRIVER@")
    link.applicationnameset("@NAME@")
    link.connecttoserver() // => 0
    link.drivererrorstrget() // => ""
    link.createinstance(far) // => 0
    near = create listener
    near.partner = far
    far.kept = near
    ClassName(far) // => worker
end subroutine

public subroutine test_what_has_no_form ()
    byte small = 1, other = 2
    longlong large = 1
    longptr address = 5000000000
    far.swap_byte(small, other) // fails 50
    try
        far.swap_longlong(large, 2)
    catch (runtimeerror why)
        Pos(why.text, "a longlong can't be passed (argument variable of swap_longlong)") > 0 // => true
    end try
    far.swap_longptr(address, 1) // fails 50
    any thing
    byte none[]
    string told
    try
        far.swap_any(thing, none)
    catch (runtimeerror of_bytes)
        told = of_bytes.text
    end try
    Pos(told, "a byte can't be passed") > 0 // => true
    small // => 1
    far.count = 0
    far.counted() // fails 50
    far.dynamic counted() // fails 50
    far.count // => 0
end subroutine

public subroutine test_null_item_by_name ()
    mood variable = mood.angry, nothing = null
    far.dynamic swap_mood(variable, nothing) = mood.angry // => true
    IsNull(variable) // => true
end subroutine

public subroutine test_ignored_failures_give_null ()
    heedless other = create heedless
    worker there
    other.drivernameset("@DRIVER@")
    other.applicationnameset("@NAME@")
    other.connecttoserver() // => 0
    other.createinstance(there) // => 0
    IsNull(there.counted()) // => true
    there.kept = near
    IsNull(there.relayed()) // => true
    long list[]
    list = there.relayed_list()
    list[2] = 5
    UpperBound(list) // => 2
    other.disconnectserver()
end subroutine

public subroutine test_any ()
    any variable = null, nothing = null
    IsNull(far.swap_any(variable, 2.5)) // => true
    far.swap_any(variable, "text") // => decimal 2.5
    far.swap_any(variable, 1e2) // => string text
    far.swap_any(variable, Blob("b")) // => double 100
    far.swap_any(variable, near) = Blob("b") // => true
    listener back = variable
    near.heard = ""
    back.hear("back")
    near.heard // => back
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
    old = variable.extra
    old.x // => 1
    given[2] = value
    far.swap_points(all, given)
    all[2].label + all[3].label // => newmore
end subroutine

public subroutine test_objects ()
    listener variable = create loud_listener
    listener old = far.swap_listener(variable, near)
    ClassName(old) // => loud_listener
    listener made = far.make_listener()
    made.hear("there")
    made.heard // => there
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

public subroutine test_proxy_destroyed_during_its_call ()
    worker other
    ending_listener last = create ending_listener
    string text = "old"
    link.createinstance(other) // => 0
    last.partner = other
    other.kept = last
    other.dynamic swap_string(text, "new") // => old
    text // => new
    IsValid(last.partner) // => false
end subroutine

public subroutine test_errors_reach_the_caller ()
    long number = 8
    string words = "as before"
    try
        far.divide(number, words, 0)
    catch (dividebyzeroerror e)
        e.routinename + " " + e.objectname + " " + String(e.number) // => divide worker 1
    end try
    words + String(number) // => as before8
    far.relay_failure() // fails 1
    far.divide(number, words, 1)
    words + String(number) // => changed1
end subroutine

public subroutine test_only_what_is_public ()
    nonvisualobject unknown = far
    far.count = 0
    unknown.dynamic add(2.0)
    far.event poked(3)
    far.event unscripted()
    far.count // => 5
    unknown.dynamic missing() // fails 65
    unknown.dynamic hidden() // fails 83
    near.heard = ""
end subroutine

