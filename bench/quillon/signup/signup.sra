// Checks of what people entered. Each kind of mistake is an exception of its own.
global type signup from application
end type

event open
    applicant a
    checker c
    long i, good = 0, young = 0, bad_name = 0, bad_income = 0, others = 0
    decimal{2} lacking = 0
    string names[] = {"Ada", "", "Grace", "Li", "X", "Margaret", "Barbara", "7of9"}
    int out
    c = create checker
    for i = 1 to 450000
        a.name = names[Mod(i, 8) + 1]
        a.age = Mod(i * 7, 90)
        a.income = Mod(i * 31, 5000) + 0.50
        a.rent = Mod(i * 13, 1200)
        try
            c.check(a)
            good++
        catch (too_young e)
            young += e.years
        catch (too_poor p)
            bad_income++
            lacking += p.lacking
        catch (invalid v)
            if v.field = "name" then
                bad_name++
            else
                others++
            end if
        end try
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob("good " + String(good) + " young " + String(young) + " name " + String(bad_name) + "~n", encodingutf8))
    FileWriteEx(out, Blob("poor " + String(bad_income) + " lacking " + String(lacking, "0.00") + " others " + String(others) + "~n", encodingutf8))
end event
