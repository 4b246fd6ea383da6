// What a program records of its own run, and what is made of that.
// many objects
global type traces from nonvisualobject
    private long steps
end type

// The test knows the numbers of these lines.
private subroutine divide_often (long times)
    long i, part
    for i = 1 to times
        part = 100 / i
    end for
end subroutine

private function long leave ()
    try
        return 1
    finally
        steps = 0
    end try
end function

private function long fib (long number)
    if number < 2 then return number
    return fib(number - 1) + fib(number - 2)
end function

private subroutine divide (long number)
    number = 100 / number
end subroutine

private function boolean survives ()
    try
        divide(0)
    catch (runtimeerror problem)
        return true
    end try
    return false
end function

private subroutine work ()
    long i
    holder part
    fib(10)
    for i = 1 to 3
        survives()
        part = create holder
        destroy part
    end for
end subroutine

private subroutine record (activitykind activities, timerkind timer)
    OpenTrace("run", timer)
    EnableEventTrace(activities)
    BeginTrace("all of it")
    work()
    EndTrace()
    CloseTrace()
end subroutine

public subroutine test_order ()
    string nothing = null
    CloseTrace() = tracenotopen                                     // => true
    BeginTrace("early") = tracenotopen                              // => true
    OpenTrace("missing/trace", timerclock) = traceopenfailed        // => true
    OpenTrace(nothing, timerclock)                                  // => null
    OpenTrace("order", timernone) = tracesuccess                    // => true
    OpenTrace("order", timernone) = tracealreadyopen                // => true
    EndTrace() = tracenotbegun                                      // => true
    TraceUserEvent(1, "outside") = tracenotdone                     // => true
    BeginTrace("first") = tracesuccess                              // => true
    BeginTrace("second") = tracealreadybegun                        // => true
    EnableEventTrace(tracelineactivity) = tracealreadybegun         // => true
    TraceUserEvent(7, "größer") = tracesuccess                      // => true
    TraceErrorEvent(7, "not wanted") = tracenotdone                 // => true
    DumpTrace("order", "text") = tracealreadyopen                   // => true
    EndTrace() = tracesuccess                                       // => true
    CloseTrace() = tracesuccess                                     // => true
    DumpTrace("order", "order") = traceopenfailed                   // => true
    DumpTrace("order", "text") = tracesuccess                       // => true
    DumpTrace("text", "other") = tracewrongfile                     // => true
end subroutine

public subroutine test_file ()
    tracefile trace
    traceactivitynode activity
    traceuser told
    tracebeginend border
    trace = create tracefile
    OpenTrace("told", timernone)
    BeginTrace("a section")
    TraceUserEvent(7, "größer")
    EndTrace()
    CloseTrace()
    trace.open("nowhere") = traceopenfailed                         // => true
    trace.open("told") = tracealreadyopen                           // => true
    trace.close() = tracesuccess                                    // => true
    trace.open("told") = tracesuccess                               // => true
    trace.getfilename()                                             // => told
    trace.getnumberofactivities()                                   // => 3
    trace.getcollectiontime()                                       // => 0
    border = trace.nextactivity()
    border.identifier                                               // => "a section"
    border.activitykind = tracebeginactivity and border.entrykind = 1  // => true
    told = trace.nextactivity()
    told.message                                                    // => größer
    told.argument                                                   // => 7
    told.timer                                                      // => 0
    border = trace.nextactivity()
    border.entrykind                                                // => 2
    IsNull(trace.nextactivity())                                    // => true
    trace.getlasterror() = tracenomoreactivities                    // => true
    trace.reset() = tracesuccess                                    // => true
    IsValid(trace.nextactivity())                                   // => true
end subroutine

private function profileroutine found (profiling profile, string name)
    profileroutine all[], none
    long i
    profile.routinelist(all)
    for i = 1 to UpperBound(all)
        if Pos(all[i].getname(), name) = 1 then return all[i]
    end for
    return none
end function

// What the class "holder" is charged with.
private function string parts_of (profileclass classes[])
    profileroutine routines[]
    long i, k
    string told
    for i = 1 to UpperBound(classes)
        if classes[i].getname() = "traces`holder" then classes[i].routinelist(routines)
    end for
    for k = 1 to UpperBound(routines)
        told += routines[k].getname() + " " + String(routines[k].gethitcount()) + ", "
    end for
    return told
end function

public subroutine test_profile ()
    profiling profile
    profileroutine root, routine
    profilecall calls[]
    profileline lines[]
    profileclass classes[]
    record(traceprofileactivities, timerclock)
    profile = create profiling
    profile.buildmodel() = tracenomodelobject                       // => true
    profile.settracefilename("run") = tracesuccess                  // => true
    profile.systemroutine(root) = tracenomodel                      // => true
    profile.buildmodel() = tracesuccess                             // => true
    profile.buildmodel() = tracemodelexists                         // => true
    profile.systemroutine(root)
    root.getname()                                                  // => <System>
    root.getpercenttotaltime()                                      // => 100
    routine = found(profile, "fib(")
    routine.getname()                                               // => fib(long) long
    routine.getkind() = profilefunction                             // => true
    routine.gethitcount()                                           // => 177
    routine.getclass().getname()                                    // => traces
    routine.getabsolutetotaltime() <= root.getabsolutetotaltime()   // => true
    // It is called by the first one, and by itself.
    routine.incomingcalllist(calls, false)
    UpperBound(calls)                                               // => 2
    calls[1].gethitcount() + calls[2].gethitcount()                 // => 177
    found(profile, "divide(").gethitcount()                         // => 3
    found(profile, "survives(").getname()                           // => survives() boolean
    found(profile, "<Object Create>").gethitcount()                 // => 3
    routine.linelist(lines)
    UpperBound(lines)                                               // => 1
    profile.classlist(classes) = tracesuccess                       // => true
    parts_of(classes)                                               // => "<Object Create> 3, <Object Destroy> 3, "
    profile.destroymodel() = tracesuccess                           // => true
    IsNull(routine.gethitcount())                                   // => true
    profile.destroymodel() = tracenomodel                           // => true
end subroutine

public subroutine test_tree ()
    profiling profile
    tracetree tree
    tracetreenode top[], inner[]
    tracetreeroutine routine
    tracetreeobject made
    record(traceprofileactivities, timerclock)
    tree = create tracetree
    tree.entrylist(top) = tracenomodel                              // => true
    tree.settracefilename("run")
    tree.buildmodel() = tracesuccess                                // => true
    tree.getactivitytype()                                          // => 11
    tree.entrylist(top) = tracesuccess                              // => true
    // What began the section, what ran in it, and what ended it.
    UpperBound(top)                                                 // => 3
    IsNull(top[2].getparentnode())                                  // => true
    routine = top[2]
    routine.getname() + " of " + routine.getclassname()                   // => work() of traces
    routine.getisevent()                                               // => false
    profile = create profiling
    profile.settracefilename("run")
    profile.buildmodel()
    Abs(routine.getexittimervalue() - routine.getentertimervalue() - found(profile, "work(").getabsolutetotaltime()) <= 0.000002 // => true
    routine.entrylist(inner)
    UpperBound(inner)                                               // => 10
    routine = inner[1]
    routine.getname()                                                  // => fib(long) long
    made = inner[3]
    made.getiscreate()                                              // => 1
    made.getclassname()                                             // => traces`holder
    made.entrylist(top) = tracesuccess                              // => true
    UpperBound(top)                                                 // => 0
end subroutine

public subroutine test_lines ()
    tracefile trace
    traceactivitynode activity
    traceline line
    string told
    trace = create tracefile
    OpenTrace("lines", timernone)
    EnableEventTrace(tracelineactivity)
    BeginTrace("")
    divide_often(2)
    leave()
    EndTrace()
    CloseTrace()
    trace.open("lines")
    activity = trace.nextactivity()
    while not IsNull(activity)
        if activity.activitykind = tracelineactivity then
            line = activity
            if line.linenumber < 23 then told += String(line.linenumber) + " "
        end if
        activity = trace.nextactivity()
    end while
    told                                                            // => "10 11 10 11 10 13 16 17 19 17 "
end subroutine

public function boolean tell (long read, long all)
    steps = steps + 1
    return read < all / 2
end function

public subroutine test_progress ()
    profiling profile
    string nothing = null
    record(traceprofileactivities, timernone)
    profile = create profiling
    profile.settracefilename("run")
    profile.buildmodel(this, "nothing", 10) = tracebadcallback      // => true
    profile.buildmodel(this, "fib", 10) = tracecallbackunusable     // => true
    profile.buildmodel(this, nothing, 10) = tracebadcallback        // => true
    profile.buildmodel(this, "tell", 25) = tracesuccess             // => true
    steps >= 4 and steps <= 5                                       // => true
    found(profile, "fib(").gethitcount()                            // => 177
end subroutine

type holder from nonvisualobject
end type
