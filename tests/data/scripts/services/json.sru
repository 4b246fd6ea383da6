// JSON texts are read, walked, built and written.
global type json from nonvisualobject
    jsonparser reader
end type

private function long read (string text)
    reader = create jsonparser
    if reader.loadstring(text) <> "" then return -1
    return reader.getrootitem()
end function

public subroutine test_walk ()
    long root = read('{"name":"Ada","tags":["a",2,null,true],"empty":{}}'), tags
    reader.getchildcount(root)                                      // => long 3
    reader.getchildkey(root, 2)                                     // => string tags
    reader.getchildkey(root, 0)                                     // => ""
    reader.getchilditem(root, 0)                                    // => long -1
    reader.getchilditem(root, 4)                                    // => -1
    tags = reader.getitemarray(root, "tags")
    reader.getchildcount(tags)                                      // => 4
    reader.getitemobject(root, "tags")                              // => -1
    reader.getitemtype(reader.getchilditem(tags, 2)) = jsonnumber   // => true
    reader.getsubitemtype(root, "empty") = jsonobject               // => true
    IsNull(reader.getsubitemtype(root, "other"))                    // => true
    reader.containskey(root, "name")                                // => true
    reader.containskey(root, "Name")                                // => false
    reader.getitemstring(root, "name")                              // => string Ada
    reader.getitemnumber(reader.getchilditem(tags, 2))              // => double 2
    IsNull(reader.getitemstring(reader.getchilditem(tags, 3)))      // => true
    reader.getitemboolean(reader.getchilditem(tags, 4))             // => boolean true
    reader.loadstring("[7]")                                        // => ""
    reader.getitemnumber(root)                                      // => error 20111
    reader.loadstring("[7,]")                                       // => line 1, column 4: unexpected ']'; expected '[', '{', or a literal
    reader.getrootitem()                                            // => -1
end subroutine

public subroutine test_errors ()
    long root = read('{"n":1,"day":"2026-02-30","half":0.5}')
    string nothing = null
    reader.getitemstring(root, "n")                                 // => error 20110
    reader.getitemstring(root, "m")                                 // => error 20112
    reader.getitemstring(root + 100)                                // => error 20111
    reader.getitemdate(root, "day")                                 // => error 20110
    reader.getitemdatetime(root, "half")                            // => error 20110
    reader.getitemblob(root, "n")                                   // => error 20110
    IsNull(reader.getitemstring(root, nothing))                     // => true
    reader.errorsoff = true
    IsNull(reader.getitemstring(root, "n"))                         // => true
    IsNull(reader.getitemdate(root, "day"))                         // => true
    IsNull(reader.loadstring(nothing))                              // => true
end subroutine

public subroutine test_build ()
    jsongenerator writer
    long root, list
    string nothing = null
    writer = create jsongenerator
    writer.getjsonstring()                                          // => ""
    writer.additemstring(0, "too early")                            // => long -1
    root = writer.createjsonobject()
    writer.additemstring(root, "name", 'A "da"~r~n') > root         // => true
    writer.additemnumber(root, "whole", 3.0)
    writer.additemnumber(root, "half", 3.5)
    writer.additemnumber(root, "large", 9223372036854775808.0)
    writer.additemboolean(root, "yes", true)
    writer.additemdate(root, "day", Date("2026-03-05"))
    writer.additemtime(root, "time", Time("14:07:09.25"))
    writer.additemdatetime(root, "moment", DateTime(Date("2026-03-05"), Time("14:07:09")))
    writer.additemblob(root, "data", Blob("AZ", encodingansi))
    writer.additemnull(root, "none")
    writer.additemstring(root, "no key")                            // => -1
    IsNull(writer.additemstring(root, nothing, "x"))                // => true
    list = writer.additemarray(root, "list")
    writer.additemobject(list)
    writer.additemnull(list)
    writer.additemarray(list)
    writer.additemdatetime(list, DateTime(Date("2026-03-05"), Time("14:07:09")))
    writer.additemdatetime(list, DateTime(Date("1970-01-01"), Time("00:00:00")), true)
    writer.additemnumber(list, 0.1)
    writer.additemnumber(list, Double("0.1"))
    writer.additemnumber(list, 9007199254740993)
    writer.additemnumber(list, 12345678901234567.89)
    writer.additemnumber(list, Dec("3.0"))
    writer.additemnumber(list, "3")                                 // => long -1
    writer.getjsonstring()                                          // => {"name":"A \"da\"\r\n","whole":3,"half":3.5,"large":9223372036854775808,"yes":true,"day":"2026-03-05","time":"14:07:09.250000","moment":"2026-03-05 14:07:09","data":"QVo=","none":null,"list":[{},null,[],"2026-03-05 14:07:09",0,0.1,0.1,9007199254740993,12345678901234567.89,3]}
    writer.savetofile("f.json", encodingutf8)                       // => integer 1
    writer.savetofile("no/such/f.json")                             // => integer -1
    Len(writer.getjsonblob()) = 2 * Len(writer.getjsonblob(encodingutf8)) // => true
    reader = create jsonparser
    reader.loadfile("f.json")                                       // => ""
    root = reader.getrootitem()
    reader.getitemdate(root, "day")                                 // => date 2026-03-05
    reader.getitemtime(root, "time") = Time("14:07:09.25")          // => true
    reader.getitemdatetime(root, "moment")                          // => datetime 2026-03-05 14:07:09
    reader.getitemdatetime(reader.getchilditem(reader.getitemarray(root, "list"), 5)) // => datetime 1970-01-01 00:00:00
    String(reader.getitemblob(root, "data"), encodingansi)          // => AZ
    reader.loadfile("no such file") = ""                            // => false
end subroutine
