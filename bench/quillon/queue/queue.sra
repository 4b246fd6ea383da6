global type queue from application
end type

public function task make (long cost, task behind)
    task made
    made = create task
    made.cost = cost
    made.next_one = behind
    return made
end function

event open
    task first, at
    long i, r, total = 0
    for r = 1 to 2500
        setnull(first)
        for i = 1 to 1000
            first = make(i, first)
        end for
        at = first
        while IsValid(at)
            total = Mod(total + at.cost, 1000003)
            at = at.next_one
        end while
    end for
    MessageBox("", String(total))
end event
