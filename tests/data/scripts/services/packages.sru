// A JSON object whose values are reached by their keys.
type copied from jsonpackage autoinstantiate
end type

global type packages from nonvisualobject
    jsonpackage order
end type

private subroutine begin (string text)
    order = create jsonpackage
    order.loadstring(text)                                          // => ""
end subroutine

public subroutine test_keys ()
    begin('{"Name":"Ada","name":"Grace","n":1}')
    order.keycount()                                                // => long 3
    order.getkey(1)                                                 // => string Name
    order.getkey(0)                                                 // => ""
    order.ignorecase                                                // => boolean true
    order.getvaluestring("name")                                    // => string Grace
    order.getvaluenumber("N")                                       // => double 1
    order.ignorecase = false
    order.containskey("N")                                          // => boolean false
    order.remove("N")                                               // => integer -1
    order.remove("n")                                               // => integer 1
    order.ignorecase = true
    order.setvaluestring("NAME", "Joan")                            // => 1
    order.getjsonstring()                                           // => {"Name":"Ada","name":"Joan"}
    order.clear()                                                   // => 1
    order.getjsonstring()                                           // => {}
    order.loadstring("[1]") = ""                                    // => false
    order.setvaluenumber("n", 2)                                    // => 1
    order.keycount()                                                // => 1
end subroutine

public subroutine test_values ()
    string nothing = null
    begin("{}")
    order.setvalue("list", "[1, 2.50]")                             // => 1
    order.setvalue("list2", "[1, 2")                                // => -1
    order.setvaluenumber("n", 1.25)                                 // => 1
    order.setvalueboolean("b", true)                                // => 1
    order.setvaluedate("d", Date("2026-03-05"))                             // => 1
    order.setvaluetime("t", Time("14:07:09.5"))                             // => 1
    order.setvaluedatetime("m", DateTime(Date("2026-03-05"), Time("14:07:09")))     // => 1
    order.setvaluedatetime("s", DateTime(Date("2026-03-05"), Time("14:07:09")), true) // => 1
    order.setvalueblob("data", Blob("AZ", encodingansi))            // => 1
    order.setvalue("nothing", "null")                               // => 1
    IsNull(order.setvaluestring("x", nothing))                      // => true
    order.getvalue("list")                                          // => string [1,2.50]
    order.getvaluenumber("n")                                       // => 1.25
    order.getvalueboolean("b")                                      // => true
    order.getvaluedate("d")                                         // => date 2026-03-05
    order.getvaluetime("t") = Time("14:07:09.5")                    // => true
    order.getvaluedatetime("m")                                     // => datetime 2026-03-05 14:07:09
    order.getvaluedatetime("s")                                     // => datetime 2026-03-05 14:07:09
    String(order.getvalueblob("data"), encodingansi)                // => AZ
    IsNull(order.getvaluestring("nothing"))                         // => true
    order.getitemtype("s") = jsonnumber                             // => true
    order.savetofile("p.json")                                      // => 1
    begin("{}")
    order.loadfile("p.json")                                        // => ""
    order.keycount()                                                // => 9
end subroutine

public subroutine test_errors ()
    begin('{"n":1,"s":"x"}')
    order.getvaluestring("n")                                       // => error 20113
    order.getvalue("n")                                             // => error 20113
    order.getvaluestring("m")                                       // => error 20114
    order.getvaluedate("s")                                         // => error 20115
    order.getvaluetime("s")                                         // => error 20116
    order.getvaluedatetime("s")                                     // => error 20117
    try
        order.getvaluedate("n")
    catch (runtimeerror e)
        Left(e.text, 96)                                            // => The returned item of the 'GetValueDate' function has incorrect data type. Expected type: string.
    end try
    order.errorsoff = true
    IsNull(order.getvaluestring("n"))                               // => true
end subroutine

// A copy is a package of its own.
public subroutine test_copies ()
    copied first, second
    first.setvaluenumber("n", 1)                                    // => 1
    second = first
    second.setvaluenumber("m", 2)                                   // => 1
    first.getjsonstring()                                           // => {"n":1}
    second.getjsonstring()                                          // => {"m":2}
end subroutine
