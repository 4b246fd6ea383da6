global type globals from application
end type

global long seed = 1
shared long counts[6]
shared long rounds

public subroutine count (long kind, ref long small, ref long large)
    case kind
        when 0, 1
            small++
        when 2 to 4
            large += kind
        else
            rounds++
    end case
    counts[kind + 1] += 1
end subroutine

event open
    long small = 0, large = 0, i
    for i = 1 to 5000000
        count(Mod(next_random(), 6), small, large)
    end for
    MessageBox("", small + large + rounds + counts[3])
end event
