global type structures from application
    body bodies[]
end type

public function double distance (readonly body a, readonly body b)
    double dx = a.x - b.x, dy = a.y - b.y
    return Sqrt(dx * dx + dy * dy)
end function

public subroutine move (double time)
    long i
    for i = 1 to UpperBound(bodies)
        bodies[i].x += bodies[i].vx * time
        bodies[i].y += bodies[i].vy * time
        if Abs(bodies[i].x) > 100 then bodies[i].vx = -bodies[i].vx
    end for
end subroutine

event open
    long i, r
    double sum = 0
    body last
    for i = 1 to 100
        bodies[i].vx = i
        bodies[i].vy = 1 / i
    end for
    for r = 1 to 20000
        move(0.125)
        last = bodies[Mod(r, 100) + 1]
        for i = 1 to 100
            sum += distance(bodies[i], last)
        end for
    end for
    longlong total = sum / 1000
    MessageBox("", total)
end event

type body from structure
    double x, y, vx, vy
end type
