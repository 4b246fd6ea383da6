// A component's home is known by the name of its interface.
global type homes from nonvisualobject
end type

public subroutine test_homes ()
    connection link = create connection
    penhome pens
    link.drivernameset("AppServer")
    link.locationnameset("iiop://0:0")
    link.applicationnameset("shop")
    link.useridset("ada")
    link.connecttoserver()                     // => 0
    link.lookup(pens, "")                      // => 0
    link.lookup(pens, "ink")                   // => 0
    link.lookup(pens, "InkBean")               // => 0
    link.lookup(pens, "store")                 // => 0
    link.lookup(pens, "odd")                   // => 50
    link.lookup(pens, "odd", "special.maker")  // => 0
    pens.isa("special/maker")                  // => true
end subroutine
