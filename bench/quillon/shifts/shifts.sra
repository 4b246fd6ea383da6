global type shifts from application
end type

event open
    timeclock clock
    long i, night = 0, hours = 0, seed = 2
    time came, went, pause
    clock = create timeclock
    for i = 1 to 600000
        seed = Mod(seed * 75 + 74, 65537)
        came = Time(5 + Mod(seed, 6), Mod(seed, 60), 0)
        went = RelativeTime(came, 6 * 3600 + Mod(seed, 7200))
        pause = RelativeTime(came, 4 * 3600)
        if Hour(pause) = 12 or (Hour(pause) = 13 and Minute(pause) < 30) then hours++
        clock.stamp(came, went)
    end for
    MessageBox("", String(clock.worked) + " " + String(clock.early) + " " + String(clock.over) + " " + String(hours))
end event
