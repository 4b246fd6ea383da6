global type stock from application
end type

event open
    long i, j, missing = 0
    shelf store
    store = create shelf
    for i = 1 to 200
        store.add("item" + String(i), 10 * i)
    end for
    for j = 1 to 200
        for i = 1 to 250
            if not store.take("item" + String(i), Mod(j, 5)) then missing++
        end for
    end for
    MessageBox("", String(missing) + " " + String(store.total()))
end event
