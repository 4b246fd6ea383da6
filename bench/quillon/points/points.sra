global type points from application
end type

public function point_2d moved (point_2d from, double dx, double dy)
    from.x += dx
    from.y += dy
    return from
end function

event open
    point_2d at, centre
    long i
    double total = 0
    for i = 1 to 1000000
        at = moved(centre, Mod(i, 10), Mod(i, 7))
        total += Sqrt(at.x * at.x + at.y * at.y)
    end for
    MessageBox("", String(Long(total)))
end event
