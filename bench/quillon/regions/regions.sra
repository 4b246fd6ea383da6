// Puts customers into regions: each to the nearest centre, then each centre to the middle of its customers.
global type regions from application
end type

type place from structure
    double x, y
    int region
end type

event open
    place customers[], centres[]
    long i, round, moved, rounds = 0, seed = 3
    double sum = 0
    for round = 1 to 36
        for i = 1 to 600
            seed = Mod(seed * 211 + 13, 9973)
            customers[i].x = Mod(seed, 1000) / 10
            customers[i].y = Mod(seed * 7, 1000) / 10
            customers[i].region = 0
        end for
        for i = 1 to 8
            centres[i] = customers[i * 70]
        end for
        moved = 1
        while moved > 0
            moved = assign(customers, centres)
            centre(customers, centres)
            rounds++
        end while
        sum += centres[1].x + centres[8].y
    end for
    MessageBox("", String(rounds) + " rounds, " + String(sum, "0.0000"))
end event

private function long assign (ref place customers[], readonly place centres[])
    long i, moved = 0
    int j, best
    double least, d
    for i = 1 to UpperBound(customers)
        least = 1e30
        for j = 1 to UpperBound(centres)
            d = squared(customers[i], centres[j])
            if d < least then
                least = d
                best = j
            end if
        end for
        if customers[i].region <> best then
            customers[i].region = best
            moved++
        end if
    end for
    return moved
end function

private function double squared (place a, place b)
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y)
end function

private subroutine centre (readonly place customers[], ref place centres[])
    long i, j, counts[8]
    double x[8], y[8]
    for i = 1 to UpperBound(customers)
        j = customers[i].region
        x[j] += customers[i].x
        y[j] += customers[i].y
        counts[j]++
    end for
    for j = 1 to 8
        if counts[j] > 0 then
            centres[j].x = x[j] / counts[j]
            centres[j].y = y[j] / counts[j]
        end if
    end for
end subroutine
