global type checks from application
end type

public function long quantity (string text) throws bad_input
    bad_input problem
    if not IsNumber(text) then
        problem = create bad_input
        problem.text = "no number: " + text
        throw problem
    end if
    return Long(text)
end function

event open
    long i, sum = 0, bad = 0
    string text
    for i = 1 to 300000
        text = String(Mod(i, 1000))
        if Mod(i, 5) = 0 then text = text + "x"
        try
            sum += quantity(text)
        catch (bad_input problem)
            bad += Len(problem.text)
        end try
    end for
    MessageBox("", String(sum) + " " + String(bad))
end event
