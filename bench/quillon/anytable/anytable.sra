// Records with fields of any kind in a general dictionary, filtered, changed and totalled.
global type anytable from application
end type

event open
    dictionary people[], d
    long i, k, adults
    decimal{2} total
    string towns[] = {"Rome", "Oslo", "Bern", "Wien"}
    dictionary by_town
    any value
    int out
    for i = 1 to 4000
        d = create dictionary
        d.put("name", "Person " + String(i))
        d.put("age", Mod(i * 7, 90))
        d.put("town", towns[Mod(i, 4) + 1])
        d.put("income", Mod(i * 77, 5000) + 0.25)
        d.put("member", Mod(i, 3) = 0)
        people[i] = d
    end for
    by_town = create dictionary
    for k = 1 to 80
        for i = 1 to UpperBound(people)
            d = people[i]
            if d.get("age") >= 18 then
                adults++
                total += d.get("income")
                if d.get("member") then d.put("income", d.get("income") + 1)
                value = by_town.get(d.get("town"))
                if by_town.has(d.get("town")) then
                    by_town.put(d.get("town"), value + 1)
                else
                    by_town.put(d.get("town"), 1)
                end if
            end if
        end for
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob(String(adults) + " adults, income " + String(total, "0.00") + "~n", encodingutf8))
    for i = 1 to 4
        FileWriteEx(out, Blob(towns[i] + " " + String(by_town.get(towns[i])) + "~n", encodingutf8))
    end for
end event
