// Clerks in sessions of their own sell by one shop, each of whose orders has two rows.
global type selling from application
end type

public subroutine test_whole_orders_alone ()
    clerk clerks[3]
    shop store
    long i, order
    SharedObjectRegister("shop", "store")
    SharedObjectGet("store", store)
    store.begin()
    for i = 1 to 3
        SharedObjectRegister("clerk", "clerk" + String(i))
        SharedObjectGet("clerk" + String(i), clerks[i])
        clerks[i].store = store
    end for
    for order = 1 to 60
        for i = 1 to 3
            clerks[i].post sell(order * 10 + i, Mod(order, 3) = 0)
        end for
    end for
    for i = 1 to 3
        while clerks[i].orders() < 60
        end while
        SharedObjectUnregister("clerk" + String(i))
    end for
    store.rows()                                // => long 240
    store.half_orders()                         // => long 0
    SharedObjectUnregister("store")
end subroutine

public subroutine test_an_event_within_a_call_back_keeps_its_work ()
    shop store
    clerk near = create clerk
    SharedObjectRegister("shop", "store")
    SharedObjectGet("store", store)
    store.begin()
    near.store = store
    near.post sell_in_between()
    Yield()                                     // fails 1
    store.rows()                                // => long 1
    SharedObjectUnregister("store")
end subroutine

// As of an event, only what the call has itself begun is rolled back.
public subroutine test_a_call_back_that_fails ()
    shop store, own = create shop
    own.begin()
    SharedObjectRegister("shop", "store")
    SharedObjectGet("store", store)
    store.let_fail(own)
    own.rows()                                  // => long 0
    own.add(7)
    store.let_fail(own)
    own.rows()                                  // => long 2
    SharedObjectUnregister("store")
end subroutine
