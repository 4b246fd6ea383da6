global type stack from application
end type

event open
    pile items
    long i, total = 0
    items = create pile
    for i = 1 to 3000000
        items.push(i)
        if Mod(i, 3) = 0 then total = Mod(total + items.pop() + items.pop(), 1000003)
    end for
    MessageBox("", String(total))
end event
