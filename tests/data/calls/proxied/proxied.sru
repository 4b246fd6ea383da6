// Calls of a proxy, which the test puts into the field: see tests/scripts/extensionproxy.cpp.
global type proxied from nonvisualobject
    worker proxy
end type

private function string ask (worker it)
    return it.describe(1, "a" + "b", this)
end function

public subroutine test_calls ()
    long number = 1
    // The same call has met an object of that class before.
    ask(create worker)                     // => local
    ask(proxy)                              // => describe(long 1, string ab, object)
    proxy.renamed()                         // => Other Name()
    proxy.change(number)
    number                                  // => 42
    proxy.ClassName()                       // => worker
    proxy.post describe(2, "later", 0.5)
end subroutine

public subroutine test_refusals ()
    window visible = create window
    proxy.dynamic renamed()                 // fails 65
    proxy.dynamic post renamed()            // fails 65
    proxy.describe(1, "", visible)          // fails 77
    proxy.post describe(1, "", visible)     // fails 77
end subroutine

public subroutine test_failures ()
    proxy.crash()                           // fails 99
    try
        proxy.fail()
    catch (ovxruntimeerror failure)
        failure.objectname + "." + failure.routinename  // => worker.fail
    end try
end subroutine

public subroutine test_fields ()
    GarbageCollect()
    proxy.name                              // => worker
    proxy.parts[1].number                   // => 3
end subroutine

public subroutine vanish ()
    proxy.vanish()
end subroutine

public subroutine drop ()
    proxy = null
end subroutine

public function boolean has_proxy ()
    return IsValid(proxy)
end function
