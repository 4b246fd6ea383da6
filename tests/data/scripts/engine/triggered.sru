// TriggerEvent, with events of all kinds.
global type triggered from nonvisualobject
    long count, given = 5
    string text
    event plain ()
    event told (long what, string name, double real, decimal{2} money)
    event silent ()
    event type long answered ()
    event collects ()
    event fails ()
    event ends ()
    event again (long unused)
end type

event plain
    count++
end event

event told
    given = what
    text = name
    if IsNull(what) and IsNull(name) and IsNull(real) and IsNull(money) then count += 100
end event

event answered
    count += 1000
    return 7
end event

event collects
    string s = "kept"
    GarbageCollect()
    text = s
end event

event fails
    count++
    throw create runtimeerror
end event

event ends
    destroy this
end event

event again
    count++
    if Mod(count, 10) > 0 then TriggerEvent("again", 1, 2)
end event

public function long trigger (string name)
    return TriggerEvent(name) * 10
end function

public subroutine test_events ()
    long i
    string name = "plain"
    for i = 1 to 3
        count = 0
        TriggerEvent("plain")                       // => 1
        this.TriggerEvent("PLAIN", 1, 0)            // => 1
        TriggerEvent(name + "")                     // => 1
        TriggerEvent("told", 3, "x")                // => 1
        IsNull(given)                               // => true
        TriggerEvent("silent")                      // => -1
        TriggerEvent("nowhere") + TriggerEvent(name)    // => 0
        TriggerEvent("answered")                    // => 1
        TriggerEvent("collects", i, text)           // => null
        text = ""
        TriggerEvent("collects", i, text)           // => 1
        text                                        // => kept
        count                                       // => 1104
        TriggerEvent("again")                       // => 1
        count                                       // => 1110
        trigger("plain")                            // => 10
        trigger("silent")                           // => -10
        trigger(null)                               // => null
    end for
end subroutine

public function string through (triggered other)
    try
        if other.TriggerEvent("fails") = 1 then return "went on"
    catch (runtimeerror e)
        return "caught " + String(other.count)
    end try
    return "failed"
end function

public subroutine test_other_objects ()
    triggered other
    heir descendant
    other = create triggered
    through(other)                                  // => caught 1
    through(other)                                  // => caught 2
    through(create heir)                            // => caught 6
    descendant = create heir
    descendant.TriggerEvent("plain") + descendant.count     // => 21
    descendant.TriggerEvent("ends")                 // => 1
    IsValid(descendant)                             // => false
    descendant.TriggerEvent("plain")                // => error 2
end subroutine

type heir from triggered
    count = 5
end type

event plain
    super::event plain()
    count = count + 14
end event
