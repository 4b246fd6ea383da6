global type appointments from application
end type

type appointment from structure
    date day
    time start
    string patient
end type

// Bubble sort, as people write it first.
public subroutine arrange (ref appointment list[])
    long i, j
    appointment other
    for i = UpperBound(list) - 1 to 1 step -1
        for j = 1 to i
            if list[j].day > list[j + 1].day or (list[j].day = list[j + 1].day and list[j].start > list[j + 1].start) then
                other = list[j]
                list[j] = list[j + 1]
                list[j + 1] = other
            end if
        end for
    end for
end subroutine

event open
    appointment all_appointments[]
    long i, seed = 23, gaps = 0
    int turn
    for turn = 1 to 24
        for i = 1 to 350
            seed = Mod(seed * 75 + 74, 65537)
            all_appointments[i].day = RelativeDate(Date("2026-03-02"), Mod(seed, 40))
            all_appointments[i].start = Time(8 + Mod(seed, 9), Mod(seed, 4) * 15, 0)
            all_appointments[i].patient = "p" + String(seed)
        end for
        arrange(all_appointments)
        for i = 2 to 350
            if all_appointments[i].day = all_appointments[i - 1].day then gaps += SecondsAfter(all_appointments[i - 1].start, all_appointments[i].start) / 60
        end for
    end for
    MessageBox("", String(gaps) + " " + String(all_appointments[1].day) + " " + String(all_appointments[350].start, "hh:mm"))
end event
