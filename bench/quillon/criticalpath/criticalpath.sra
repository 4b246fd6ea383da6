// When a building is ready: tasks with predecessors, workdays and the tasks that must not be late.
global type criticalpath from application
end type

event open
    int out = FileOpen("/dev/stdout", filestream, filewrite)
    building_plan plan
    int variant
    date latest = Date(2026, 1, 1)
    for variant = 1 to 500
        plan = create building_plan
        int i
        for i = 1 to 150
            task one = create task
            one.name = "T" + String(i)
            one.days = 1 + Mod(i * variant, 13)
            plan.add(one)
            if i > 3 then
                plan.connect(i - 1 - Mod(i, 3), i)
                plan.connect(i - 3, i)
            end if
        end for
        date finish = plan.calculate(Date(2026, 3, 2))
        if finish > latest then latest = finish
        if Mod(variant, 125) = 0 then FileWriteEx(out, Blob("variant " + String(variant) + " ready on " + String(finish, "ddd dd.mm.yyyy") + ", critical:" + plan.critical() + "~n", encodingutf8))
    end for
    FileWriteEx(out, Blob("latest " + String(latest, "yyyy-mm-dd") + "~n", encodingutf8))
end event
