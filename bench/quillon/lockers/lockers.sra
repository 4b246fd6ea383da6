global type lockers from application
end type

event open
    locker lockers[60]
    long i, k, rentals = 0, denied = 0, overdue = 0
    string key
    date today
    today = Date("2026-01-01")
    for i = 1 to 60
        lockers[i].code = "L" + String(i)
    end for
    for i = 1 to 200000
        if Mod(i, 10) = 0 then
            today = RelativeDate(today, 1)
            for k = 1 to 60
                if lockers[k].renter <> "" and lockers[k].until_day < today then
                    lockers[k].renter = ""
                    overdue++
                end if
            end for
        end if
        k = free_locker(lockers)
        if k = 0 then
            denied++
        else
            lockers[k].renter = "Customer " + String(Mod(i, 300))
            lockers[k].until_day = RelativeDate(today, Mod(i, 9))
            lockers[k].times++
            rentals++
        end if
    end for
    key = ""
    for i = 1 to 60
        if lockers[i].times > 1350 then key += lockers[i].code
    end for
    MessageBox("", String(rentals) + " " + String(denied) + " " + String(overdue) + " " + key)
end event

function long free_locker (readonly locker all_of_them[])
    long i
    for i = 1 to UpperBound(all_of_them)
        if all_of_them[i].renter = "" then return i
    end for
    return 0
end function
