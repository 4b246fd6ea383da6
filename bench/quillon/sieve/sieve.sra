global type sieve from application
end type

public function long run (long n, long rounds)
    long number = 0, r, i, j
    boolean flags[]
    for r = 1 to rounds
        for i = 1 to n
            flags[i] = true
        end for
        number = 0
        for i = 2 to n
            if flags[i] then
                number++
                for j = i + i to n step i
                    flags[j] = false
                end for
            end if
        end for
    end for
    return number
end function

event open
    MessageBox("", run(100000, 120))
end event
