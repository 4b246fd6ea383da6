// Objects of .NET, their members, and what goes wrong in them.
global type members from nonvisualobject
    dotnetassembly library
    dotnetobject sample
end type

event constructor
    library = create dotnetassembly
    sample = create dotnetobject
    library.@LOAD@("@FILE@")                    // => integer 1
    library.createinstance("Sample", sample)    // => integer 1
end event

public subroutine test_members ()
    long place = 1
    sample.Name = "Ann"
    sample.name                                 // => string Ann
    sample.count = 2
    sample.count += 3
    sample.count++
    sample.Count                                // => long 6
    sample.add(place, 2)                        // => long 3
    sample.optional(1)                          // => string 1 Blue x
    sample.numbers[place] = 9
    sample.numbers[1]                           // => long 9
    sample.grid[1, 2] = 60
    sample.grid[1, 2]                           // => long 60
    sample.words[0] += "!"
    sample.words[0]                             // => string one!
    sample.nothing()
    sample.dynamic event throw("no method")     // an event that it does not have
    sample.invokemethod("Add", 2, {20, 22})     // => long 42
    sample.getproperty("Name")                  // => string Ann
    sample.setproperty("Name", "Bob")
    sample.getpropertyitem("Grid", 2, {0, 1})   // => long 2
    sample.getpropertyitem("Grid", 2, {1})      // => long 4
    sample.setpropertyitem("Numbers", 1, {0}, 8)
    sample.numbers[0]                           // => long 8
end subroutine

public subroutine test_constructors ()
    dotnetobject other, nobody
    other = create dotnetobject
    library.createinstance("sample", other, "Bob")          // => integer 1
    other.name + String(other.count)                        // => string Bob3
    library.createinstance("Sample", other, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22)   // => integer 1
    other.count                                             // => long 22
    library.createinstance("Sample", other, "a", "b")       // => integer -7
    library.createinstance("Nobody", other)                 // => integer -6
    Pos(library.errortext, "Nobody") > 0                    // => boolean true
    other.count                                             // => long 22
    library.createinstance("Sample", nobody)                // => null integer
    library.createinstance("Sample", other)                 // => integer 1
    library.errortext                                       // => ""
end subroutine

// What .NET gives is an oleobject; both are the instance again when they are given back.
public subroutine test_objects ()
    oleobject next, list[], unset
    dotnetobject other
    any result, new_result
    next = sample.next()
    next.name                                   // => string next
    next.count = 5
    next.add(next.count, 2)                     // => long 7
    next.numbers[2]                             // => long 6
    next.next().name                            // => string next
    next.pick(sample)                           // => string Sample
    sample.pick(next)                           // => string Sample
    sample.other = next
    sample.other.count                          // => long 5
    next.other = sample
    sample.name = "first"
    sample.other.other.name                     // => string first
    result = sample.two()
    list = result
    list[1].name + list[2].name                 // => string firstnext
    next.echo("€")                              // => string €
    next.throw("too late")                      // => error 35
    next.nowhere()                              // => error 32
    next.nowhere                                // => error 36
    next.add("word", 1)                         // => error 33
    next.add(1)                                 // => error 34
    other = create dotnetobject
    library.createinstance("Sample", other)     // => integer 1
    sample.swap(other)
    other.name                                  // => string swapped
    sample.swap(next)
    next.name                                   // => string swapped
    next = null
    sample.swap(next)
    next.name                                   // => string swapped
    sample.swap(unset)
    unset.name                                  // => string swapped
    sample.swap(new_result)
    unset = new_result
    unset.name                                  // => string swapped
    destroy next
    sample.other.count                          // => long 5
    IsNull(sample.other.other.other.other.other)            // => boolean false
end subroutine

public function string told (int kind)
    try
        case kind
            when 1
                sample.throw("too late")
            when 2
                sample.throw(Fill("x", 3000))
            when 3
                sample.lengthof(null)
            when 4
                sample.getproperty(null)
        end case
    catch (oleruntimeerror e)
        return String(Len(e.description)) + ": " + Left(e.text, Pos(e.text + " at line", " at line") - 1)
    end try
    return "nothing"
end function

public subroutine test_failures ()
    dotnetobject empty
    empty = create dotnetobject
    sample.divide(1, 0)                         // => error 1
    sample.lengthof(null)                       // => error 2
    sample.at(9)                                // => error 3
    sample.throw("too late")                    // => error 35
    sample.fail()                               // => error 35
    sample.subtract()                           // => error 32
    sample.add(1)                               // => error 34
    sample.add("word", 1)                       // => error 33
    sample.nowhere                              // => error 36
    sample.nowhere = 1                          // fails 36
    sample.name = 5                             // fails 37
    sample.broken                               // => error 39
    sample.locked = "x"                         // fails 39
    sample.numbers[9]                           // => error 3
    sample.grid[1, 1, 1]                        // => error 34
    empty.name                                  // => error 58
    empty.name = "x"                            // fails 58
    empty.add(1, 2)                             // => error 58
    told(1)                                     // => string 42: Error calling external object function throw (System.InvalidOperationException: too late)
    Left(told(2), 5)                            // => string 3034:
    Mid(told(3), 5)                            // => string Null object reference
    told(4)                                     // => string 32: The name of a member is missing.
    sample.add(1, 2)                            // => long 3
end subroutine

public subroutine test_wrong_files ()
    dotnetassembly other
    string nothing = null
    other = create dotnetassembly
    other.@LOAD@("/nowhere/x.dll")              // => integer -2
    Pos(other.errortext, "/nowhere/x.dll") > 0  // => boolean true
    other.createinstance("Sample", sample)      // => integer -1
    sample.add(1, 2)                            // => long 3
    other.@LOAD@(nothing)                       // => null integer
    other.loadwithdotnetcore("@FILE@", "")      // => integer -19
end subroutine
