// A copy of an object gets a native part of its own, which is empty.
type caller from connection autoinstantiate
end type

type host from connectionlistener autoinstantiate
end type

type folder from olestorage autoinstantiate
end type

type part from olestream autoinstantiate
end type

type rows from adoresultset autoinstantiate
end type

type recording from tracefile autoinstantiate
end type

global type copiedparts from nonvisualobject
end type

public subroutine test_connections ()
    caller first, second
    host one, other
    first.locationnameset("here")
    second = first
    second.locationnameget()                            // => ""
    second.connecttoserver()                            // => long 50
    first.locationnameget()                             // => here
    one.locationnameset("here")
    other = one
    other.locationnameget()                             // => ""
    other.islistening()                                 // => boolean false
end subroutine

public subroutine test_storages ()
    folder first, second
    part one, other
    first.open("copied.doc")                            // => 0
    one.open(first, "Text")                             // => 0
    second = first
    other = one
    second.documentname                                 // => ""
    second.close()                                      // => -1
    other.write("x")                                    // => -1
    one.write("x")                                      // => 2
    first.close()                                       // => 0
end subroutine

public subroutine test_results ()
    rows first, second
    oleobject set = create oleobject
    set.newobject("adodb.recordset")                    // => integer 0
    set.fields.append("code", 202)
    set.open()
    first.SetRecordSet(set)                             // => integer 1
    second = first
    second.GetRecordSet(set)                            // => integer -1
    first.GetRecordSet(set)                             // => integer 1
end subroutine

public subroutine test_traces ()
    recording first, second
    OpenTrace("copied", timerclock)
    CloseTrace()
    first.open("copied") = tracesuccess                 // => boolean true
    second = first
    second.getfilename()                                // => ""
    first.close() = tracesuccess                        // => boolean true
    second.reset() = tracenotopen                       // => boolean true
end subroutine
