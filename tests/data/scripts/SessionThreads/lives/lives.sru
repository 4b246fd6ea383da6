// How shared objects come and go.
global type lives from nonvisualobject
    string noted
end type

public subroutine note (string text)
    noted += text
end subroutine

public subroutine test_register_get_release_and_again ()
    keeper first, second
    SharedObjectGet("k", first) = sharedobjectmissing // => true
    SharedObjectRegister("keeper", "k") = tracesuccess // => true
    SharedObjectRegister("keeper", "K") = sharedobjectexists // => true
    SharedObjectGet("k", first)
    first.value = 5
    SharedObjectGet("k", second)
    second.value // => 5
    first.finds_itself("k") // => true
    SharedObjectUnregister("k") = tracesuccess // => true
    SharedObjectUnregister("k") = sharedobjectmissing // => true
    SharedObjectGet("k", first) = sharedobjectmissing // => true
    first.value // => 5
    SharedObjectRegister("keeper", "k") = tracesuccess // => true
    SharedObjectGet("k", second)
    second.value + first.value // => 5
    SharedObjectUnregister("k")
end subroutine

public subroutine test_refusals ()
    string nothing = null
    SharedObjectRegister("", "k") = sharedobjectbadargument // => true
    SharedObjectRegister("keeper", nothing) = sharedobjectbadargument // => true
    SharedObjectRegister("unheard_of", "k") = sharedobjectnotmade // => true
    SharedObjectRegister("broken", "k") = sharedobjectnotmade // => true
    SharedObjectRegister("keeper", "k")
    lives other
    SharedObjectGet("k", other) // fails 23
    IsValid(other) // => false
    SharedObjectUnregister("k")
end subroutine

public subroutine test_directory_is_one_for_all_sessions ()
    keeper first
    string names[], classes[]
    SharedObjectRegister("keeper", "one")
    SharedObjectGet("one", first)
    first.register("two")
    SharedObjectRegister("lives", "three")
    SharedObjectUnregister("one")
    SharedObjectDirectory(names, classes) = tracesuccess // => true
    names[1] + classes[1] + names[2] + classes[2] // => twokeeperthreelives
    SharedObjectUnregister("two")
    SharedObjectUnregister("three")
    SharedObjectDirectory(names)
    UpperBound(names) // => 0
end subroutine

// Each call runs once, or its caller hears that it never could.
public subroutine test_circles_of_calls_end ()
    keeper ring[3]
    long i, calls, visits, visitors
    for i = 1 to 3
        SharedObjectRegister("keeper", "ring" + String(i))
        SharedObjectGet("ring" + String(i), ring[i])
    end for
    for i = 1 to 3
        ring[i].next = ring[Mod(i, 3) + 1]
    end for
    for i = 1 to 3
        ring[i].post visit(50)
    end for
    for i = 1 to 3
        while ring[i].visits + ring[i].refusals < 50
        end while
        visits += ring[i].visits
    end for
    for i = 1 to 3
        visitors += ring[i].visitors
        ring[i].next = null
        SharedObjectUnregister("ring" + String(i))
    end for
    visits = visitors                        // => true
end subroutine

public subroutine test_circles_with_yields_end ()
    wanderer all[5]
    long i, round, visits, visitors
    for i = 1 to 5
        SharedObjectRegister("wanderer", "wanderer" + String(i))
        SharedObjectGet("wanderer" + String(i), all[i])
    end for
    for i = 1 to 5
        all[i].others = all
    end for
    // The second round comes behind all that was posted in the first.
    for round = 1 to 2
        for i = 1 to 5
            all[i].post wander(this, 2000 * (2 - round))
        end for
        while Len(noted) < round * 5
            Yield()
        end while
    end for
    noted = ""
    for i = 1 to 5
        visits += all[i].visits
        visitors += all[i].visitors
        SharedObjectUnregister("wanderer" + String(i))
    end for
    visits = visitors                        // => true
end subroutine

public subroutine test_two_that_call_each_other ()
    keeper other
    string refused
    SharedObjectRegister("keeper", "k")
    SharedObjectGet("k", other)
    other.witness = this
    other.post report()
    while refused = ""
        try
            refused = other.refused
        catch (runtimeerror e)
            refused = e.text
            while noted = ""                 // now the other one gets through
                Yield()
            end while
            noted = ""
        end try
    end while
    Pos(refused, "waits for this one") > 0   // => true
    SharedObjectUnregister("k")
end subroutine

public subroutine test_destroy_ends_it_for_all ()
    keeper first, second
    SharedObjectRegister("keeper", "k")
    SharedObjectGet("k", first)
    SharedObjectGet("k", second)
    first.witness = this
    first.farewell = "bye"
    destroy first
    noted // => bye
    IsValid(first) // => false
    second.value // => error 39
    second.value = 1 // fails 39
    second.register("x") // fails 35
    string told
    try
        second.register("x")
    catch (runtimeerror failed_call)
        told = failed_call.text
    end try
    Pos(told, "function register ") > 0 // => true
    try
        second.value = 1
    catch (runtimeerror failed_field)
        told = failed_field.text
    end try
    Pos(told, "property value ") > 0 // => true
    SharedObjectRegister("keeper", "k") = tracesuccess // => true
    SharedObjectGet("k", first)
    first.fails_at_end = true
    destroy first // fails 1
    IsValid(first) // => true
    destroy first
    IsValid(first) // => false
end subroutine

public subroutine test_halt_stops_its_session_alone ()
    keeper first
    SharedObjectRegister("keeper", "halted")
    SharedObjectGet("halted", first)
    first.stop() // fails 35
    first.finds_itself("halted") // fails 35
end subroutine

// A program's random numbers go on when one of its sessions begins.
public subroutine test_random_numbers ()
    Randomize(7)
    long first = Rand(30000), second = Rand(30000)
    Randomize(7)
    Rand(30000) = first                                 // => true
    SharedObjectRegister("keeper", "player") = tracesuccess  // => true
    Rand(30000) = second                                // => true
    SharedObjectUnregister("player") = tracesuccess     // => true
end subroutine
