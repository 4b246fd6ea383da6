// Two lifts serve a house of 20 floors; people wait, ride and get off.
global type elevator from application
    private lift lifts[]
    private passenger waiting[]
    private long seed = 7
end type

event open
    long tick, i, served
    longlong total
    passenger p
    int out
    for i = 1 to 2
        lifts[i] = create lift
        lifts[i].floor = i * 5
    end for
    for tick = 1 to 200000
        if random(8) = 1 then
            p = create passenger
            p.start_floor = random(20)
            p.target = random(20)
            p.since = tick
            if p.start_floor <> p.target then waiting[UpperBound(waiting) + 1] = p
        end if
        for i = 1 to 2
            waiting = lifts[i].pick_up(waiting)
            lifts[i].let_off(tick)
            lifts[i].move(waiting)
        end for
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    for i = 1 to 2
        served += lifts[i].served
        total += lifts[i].total_time
        FileWriteEx(out, Blob("lift " + String(i) + " moved " + String(lifts[i].moved) + " floors, " + String(lifts[i].served) + " people~n", encodingutf8))
    end for
    FileWriteEx(out, Blob("mean time " + String(total / served, "0.00") + ", still waiting " + String(UpperBound(waiting)) + "~n", encodingutf8))
end event

private function long random (long most)
    seed = Mod(seed * 1103 + 12345, 65536)
    return Int(seed / 7) - Int(Int(seed / 7) / most) * most + 1
end function
