// A server that others have written: the name service of CORBA.
global type names from nonvisualobject
    orb broker
    naming_context root
end type

public subroutine test_start ()
    broker = create orb
    broker.stringtoobject("NameService", root) // => -1
    broker.init("-ORBInitRef NameService=corbaloc::1.2@@NAMES@/NameService") // => 0
    broker.stringtoobject("nonsense:", root) // => -6
    IsValid(root) // => false
    broker.resolveinitialreferences("NameService", root) // => 0
    root.isa("omg.org/CosNaming/NamingContext") // => true
end subroutine

public subroutine test_names ()
    name_part path[], missing[]
    binding found[]
    corbaobject same, rest
    naming_context again
    path[1].id = "menu"
    path[1].kind = "card"
    missing[1].id = "other"
    root.rebind(path, root)
    same = root.resolve(path)
    same.narrow(again, "omg.org/CosNaming/NamingContext") // => 0
    again.list(10, found, rest)
    UpperBound(found) // => 1
    found[1].path[1].id + found[1].path[1].kind // => menucard
    found[1].sort // => 0
    IsValid(rest) // => false
    root.resolve(missing) // fails 93
    again.unbind(path)
    root.list(10, found, rest)
    UpperBound(found) // => 0
end subroutine

public subroutine test_addresses ()
    naming_context copy
    orb idle = create orb
    string address
    address = broker.objecttostring(root)
    Left(address, 4) // => IOR:
    broker.stringtoobject(address, copy) // => 0
    copy.isa("omg.org/CosNaming/NamingContext") // => true
    IsNull(idle.objecttostring(root)) // => true
    destroy copy
    root.isa("omg.org/CosNaming/NamingContext") // => true
end subroutine
