// Exceptions and what is left on the way.
global type n_errors from nonvisualobject
  string trace
end type

public function long caught ()              // => long 7
    try
        long zero
        return divided(1, zero)
    catch (dividebyzeroerror e)
        return 7
    end try
end function

public function long divided (long a, long b)
    return a / b
end function

public function string finally_runs ()      // => string abcf
    trace = ""
    try
        trace += "a"
        inner()
        trace += "x"
    catch (nullobjecterror e)
        trace += "c"
    finally
        trace += "f"
    end try
    return trace
end function

public subroutine inner ()
    n_errors nobody
    try
        nobody.trace = "x"
    finally
        trace += "b"
    end try
end subroutine

public function string returns_through ()   // => string early
    trace = ""
    string result = early()
    if trace <> "21" then return trace
    return result
end function

public function string early ()
    try
        try
            return "early"
        finally
            trace += "2"
        end try
    finally
        trace += "1"
    end try
    return "late"
end function

public function long leaves_loops ()        // => long 34
    long i, count
    for i = 1 to 5
        try
            if i = 2 then continue
            if i = 4 then exit
            count += 10
        finally
            count++
        end try
    end for
    return count + i * 0 + 10
end function

public function string thrown ()            // => string mine 2
    n_problem problem
    problem = create n_problem
    problem.code = 2
    try
        throw problem
    catch (runtimeerror r)
        return "wrong"
    catch (n_problem p)
        if p.code = 2 then return "mine 2"
    end try
    return "missed"
end function

public function long nested ()              // => long 3
    try
        try
            n_problem problem
            problem = create n_problem
            throw problem
        catch (runtimeerror r)
            return 1
        end try
        return 2
    catch (n_problem p)
        return 3
    end try
end function

public function long unhandled ()           // => error 2 in line 108
    n_errors nobody
    long a = 1
    a = len(nobody.trace)
    return a
end function

public function long bounds ()              // => error 3 in line 114
    long a[3], i = 4
    a[i] = 1
    return 0
end function

// It tells the routine that threw it last, wherever it was made.
public function string tells_place ()       // => string tells_place thrown_on tells_place mine thrown_on
    string places
    runtimeerror problem
    problem = made_elsewhere()
    try
        throw problem
    catch (runtimeerror e)
        places = e.routinename
    end try
    places += " " + place_thrown_on(problem)
    try
        throw problem
    catch (runtimeerror again)
        places += " " + again.routinename
    end try
    problem.routinename = "mi" + Lower("NE")
    return places + " " + problem.routinename + " " + place_thrown_on(problem)
end function

public function runtimeerror made_elsewhere ()
    return create runtimeerror
end function

public function string place_thrown_on (runtimeerror problem)
    try
        thrown_on(problem)
    catch (runtimeerror e)
        return e.routinename
    end try
    return ""
end function

public subroutine thrown_on (runtimeerror problem)
    throw problem
end subroutine

type n_problem from nonvisualobject
  long code
end type
