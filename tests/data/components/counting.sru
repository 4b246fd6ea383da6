// Members of a component that the compiler knows nothing of.
global type counting from nonvisualobject
end type

public function oleobject new_counter ()
    oleobject made
    made = create oleobject
    if made.newobject("Test.Counter") <> 0 then destroy made
    return made
end function

public subroutine test_properties ()
    oleobject counter
    long number
    string names[], kept[]
    counter = new_counter()
    counter.count = 5
    counter.count                               // => long 5
    counter.count += 2
    counter.count++
    counter.Count                               // => long 8
    number = counter.count * 2
    number                                      // => 16
    if counter.count > 7 then number = 1
    number                                      // => 1
    counter.kept = "a text"
    counter.kept                                // => string a text
    names = {"one", "two"}
    counter.kept = names
    kept = counter.kept
    kept[2]                                     // => two
    number = null
    counter.kept = number
    IsNull(counter.kept)                        // => boolean true
end subroutine

public subroutine test_calls ()
    oleobject counter, other
    any first
    string second = "two"
    long number = 4
    counter = new_counter()
    counter.add(number)                         // => long 4
    counter.add(2) + counter.add(1)             // => long 13
    counter.add(1)
    counter.itself.itself().add(1)              // => long 9
    counter.itself.count = 20
    counter.itself.itself().count += 1
    other = counter.itself
    other.count                                 // => long 21
    first = 1.5
    counter.swap(first, second)
    string(first) + " " + second                // => two 1.5
    counter.invokemethod("add", 1, {5})         // => long 26
    counter.getproperty("count")                // => long 26
    counter.dynamic add(1)                      // => long 27
end subroutine

// What leads to a member that is changed is asked once.
public subroutine test_change_of_a_part ()
    oleobject counter
    counter = new_counter()
    counter.following.pace += 1
    counter.following.pace++
    counter.count                               // => long 2
end subroutine

public subroutine test_subscripts ()
    oleobject counter
    long place = 2
    counter = new_counter()
    counter.cells[place] = "b"
    counter.cells[3, 4] = "c"
    counter.cells[2]                            // => string b
    counter.cells[3, 4]                         // => string c
    counter.cells[place] += "!"
    counter.cells[2]                            // => string b!
    counter.count[1]                            // => error 38
end subroutine

public subroutine test_failures ()
    oleobject counter, nothing
    counter = new_counter()
    counter.nothing()                           // => error 32
    counter.nothing                             // => error 36
    counter.nothing = 5                         // fails 36
    counter.add("word")                         // => error 35
    counter.add()                               // => error 34
    counter.add(1, 2)                           // => error 34
    counter.refuse()                            // => error 35
    counter.refuse                              // => error 39
    counter.refuse = 1                          // fails 39
    counter.crash()                             // => error 35
    counter.throw()                             // => error 35
    counter.count                               // => long 0
    counter.clearobject()                       // => integer 0
    counter.count                               // => error 39
    nothing.count                               // => error 2
end subroutine

public subroutine test_connecting ()
    oleobject first, second
    longptr pointer
    first = create oleobject
    second = create oleobject
    first.newobject("Test.Nobody")              // => integer -2
    first.newobject("")                         // => integer -2
    first.newobject("clsid:0c0de001-1234-4321-8001-020304050607")   // => integer 0
    first.newobject("{0C0DE001-1234-4321-8001-020304050607}")       // => integer 0
    first.isalive()                             // => boolean true
    second.isalive()                            // => boolean false
    second.setautomationpointer(first)          // => integer 0
    first.count = 3
    first.clearobject()                         // => integer 0
    second.count                                // => long 3
    second.setautomationpointer(first)          // => integer -1
    second.count                                // => long 3
    second.getnativepointer(pointer)            // => integer 0
    pointer <> 0                                // => boolean true
    second.releasenativepointer(pointer)        // => integer 0
    pointer                                     // => longptr 0
    second.releasenativepointer(pointer)        // => integer 0
    second.setlocale(1031)                      // => integer 0
    second.count                                // => long 3
    second.openobject("", "Test.Counter")       // => integer -5
    second.openobject("/no/such/file.txt")      // => integer -6
    second.openobject("")                       // => integer -6
    second.openobject("/no/such/file.txt", "Test.Counter")  // => integer -8
    second.openobject("", "Test.Nobody")        // => integer -2
    second.newremoteobject("", "Test.Counter")  // => integer -11
    second.newremoteobject("-x", "Test.Counter")        // => integer -14
    second.openremoteobject("here", "")         // => integer -6
end subroutine

// A copy is connected to nothing.
public subroutine test_copies ()
    lasting first, second
    first.newobject("Test.Counter")             // => integer 0
    second = first
    second.isalive()                            // => boolean false
    second.newobject("Test.Counter")            // => integer 0
    second.add(1)
    first.count                                 // => long 0
end subroutine

type lasting from oleobject autoinstantiate
end type
