global type spooler from nonvisualobject
    privatewrite long printed, pages, refused, longest
    private print_job jobs[]
    private string users[]
    private long user_pages[]
end type

public function long waiting ()
    return UpperBound(jobs)
end function

public subroutine accept (print_job one)
    if waiting() >= 30 and not one.urgent then
        refused++
        return
    end if
    if not one.urgent then
        jobs[UpperBound(jobs) + 1] = one
        return
    end if
    long place = 1, i
    while place <= UpperBound(jobs)
        if not jobs[place].urgent then exit
        place++
    end while
    for i = UpperBound(jobs) to place step -1
        jobs[i + 1] = jobs[i]
    end for
    jobs[place] = one
end subroutine

private function print_job next_job ()
    print_job result = jobs[1], rest[]
    long i
    for i = 2 to UpperBound(jobs)
        rest[i - 1] = jobs[i]
    end for
    jobs = rest
    return result
end function

public subroutine work (long minute)
    int free_pages = 26
    while waiting() > 0
        if jobs[1].pages > free_pages then return
        print_job one = next_job()
        free_pages -= one.pages
        printed++
        pages += one.pages
        longest = Max(longest, minute - one.since)
        count_pages(one.owner, one.pages)
    end while
end subroutine

private subroutine count_pages (string owner, int how_many)
    int i
    for i = 1 to UpperBound(users)
        if users[i] = owner then
            user_pages[i] += how_many
            return
        end if
    end for
    users[i] = owner
    user_pages[i] = how_many
end subroutine

public function string busiest_user ()
    int i, best = 1
    for i = 2 to UpperBound(users)
        if user_pages[i] > user_pages[best] then best = i
    end for
    return users[best] + " " + String(user_pages[best])
end function
