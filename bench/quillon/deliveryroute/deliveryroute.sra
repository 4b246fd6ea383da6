global type deliveryroute from application
end type

event open
    double latitudes[60], longitudes[60], length, shortest = 1e9
    long i, tour, from_stop, to_stop, best
    for i = 1 to 60
        latitudes[i] = 47.0 + Mod(i * 17, 60) / 10.0
        longitudes[i] = 6.0 + Mod(i * 23, 60) / 10.0
    end for
    for tour = 1 to 18000
        length = 0
        from_stop = Mod(tour, 60) + 1
        for i = 1 to 60
            to_stop = Mod(from_stop + Mod(tour, 59), 60) + 1
            length += distance(latitudes[from_stop], longitudes[from_stop], latitudes[to_stop], longitudes[to_stop])
            from_stop = to_stop
        end for
        if length < shortest then
            shortest = length
            best = tour
        end if
    end for
    MessageBox("", String(best) + " " + String(shortest, "0.000"))
end event
