global type building_plan from nonvisualobject
    private task tasks[]
end type

public subroutine add (task one)
    tasks[UpperBound(tasks) + 1] = one
end subroutine

public subroutine connect (int first, int second)
    tasks[second].before[UpperBound(tasks[second].before) + 1] = tasks[first]
    tasks[first].after[UpperBound(tasks[first].after) + 1] = tasks[second]
end subroutine

private function date move (date day, int count)
    int direction = Sign(count)
    while count <> 0
        day = RelativeDate(day, direction)
        if DayNumber(day) <> 1 and DayNumber(day) <> 7 then count -= direction
    end while
    return day
end function

public function date calculate (date start)
    date last = start
    int i, k
    for i = 1 to UpperBound(tasks)
        tasks[i].starts = start
        for k = 1 to UpperBound(tasks[i].before)
            if tasks[i].before[k].ends > tasks[i].starts then tasks[i].starts = tasks[i].before[k].ends
        end for
        tasks[i].ends = move(tasks[i].starts, tasks[i].days)
        if tasks[i].ends > last then last = tasks[i].ends
    end for
    for i = UpperBound(tasks) to 1 step -1
        tasks[i].must_end = last
        for k = 1 to UpperBound(tasks[i].after)
            date wanted = move(tasks[i].after[k].must_end, - tasks[i].after[k].days)
            if wanted < tasks[i].must_end then tasks[i].must_end = wanted
        end for
    end for
    return last
end function

public function string critical ()
    string text
    int i, count = 0
    for i = 1 to UpperBound(tasks)
        if tasks[i].ends = tasks[i].must_end then
            count++
            if count <= 5 then text += " " + tasks[i].name
        end if
    end for
    return text + " and " + String(count - 5) + " more"
end function
