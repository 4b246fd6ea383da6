global type ranking from application
end type

public subroutine insert_sorted (ref double scores[], ref string names[], double score, string name)
    long at
    at = UpperBound(scores)
    while at > 0
        if scores[at] >= score then exit
        scores[at + 1] = scores[at]
        names[at + 1] = names[at]
        at --
    end while
    scores[at + 1] = score
    names[at + 1] = name
end subroutine

event open
    double scores[], empty_scores[], total = 0
    string names[], empty_names[]
    long i, r
    for r = 1 to 2000
        scores = empty_scores
        names = empty_names
        for i = 1 to 100
            insert_sorted(scores, names, Mod(i * 7919 + r, 1009) / 8, "player" + String(i))
        end for
        total += scores[1] + Len(names[1])
    end for
    MessageBox("", String(LongLong(total)))
end event
