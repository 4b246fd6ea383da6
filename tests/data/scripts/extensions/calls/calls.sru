// Scripts and an extension call each other.
global type calls from nonvisualobject
end type

public subroutine test_methods ()
    worker its_worker
    long number = 21
    string name = "Ada"
    its_worker = create worker
    its_worker.add(1, 2) + its_worker.add(3, 4)     // => long 10
    its_worker.twice(number)
    number                                          // => 42
    its_worker.greet(name)                          // => Grüß dich, Ada
    its_worker.greet("you")                         // => Grüß dich, you
    its_worker.remember(5) + its_worker.remember(6) // => 5
    triple(7)                                       // => 21
    its_worker.sum_of({3, 4, 5})                    // => 12
    destroy its_worker
end subroutine

public subroutine test_callbacks ()
    clerk its_clerk
    its_clerk = create clerk
    its_clerk.heard                                 // => 2
    its_clerk.ask(4)                                // => 41
    its_clerk.tell(6)
    its_clerk.heard                                 // => 12
    its_clerk.catch_problem()                       // => problem
    try
        its_clerk.throw_problem()
        its_clerk.heard = 0
    catch (problem thrown)
        its_clerk.heard = its_clerk.heard + 1
    end try
    its_clerk.heard                                 // => 13
    its_clerk.workers()                             // => 1
end subroutine

public subroutine test_proxies ()
    worker its_worker
    desk its_desk
    long before
    its_worker = create worker
    before = its_worker.workers()
    its_desk = its_worker.make_proxy()
    its_desk.ask("for tea")                         // => ask for tea
    its_worker.workers() - before                   // => 1
    destroy its_desk
    its_worker.workers() - before                   // => 0
end subroutine

public subroutine test_much ()
    clerk its_clerk
    its_clerk = create clerk
    its_clerk.work_hard(300)                        // => 300
end subroutine

public subroutine test_ends ()
    worker its_worker
    clerk its_clerk
    failing_clerk nobody
    its_worker = create worker
    its_clerk = create clerk
    its_clerk.ask(-5)                               // => -5
    IsValid(its_clerk)                              // => false
    try
        nobody = create failing_clerk
    catch (problem thrown)
        IsValid(nobody)                             // => false
    end try
    its_worker.workers()                            // => 1
end subroutine

public subroutine test_failures ()
    clerk its_clerk
    long number
    its_clerk = create clerk
    its_clerk.fail("status")                        // => error 99
    its_clerk.fail("crash")                         // => error 99
    its_clerk.fail("abort")                         // => error 99
    its_clerk.fail("stack")                         // => error 99
    its_clerk.workers()                             // => 1
    try
        number = its_clerk.fail("crash")
    catch (ovxruntimeerror failure)
        failure.librarypath + " " + failure.objectname + " " + failure.routinename   // => extensiontest.dll worker fail
    end try
end subroutine
