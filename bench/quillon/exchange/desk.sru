global type desk from nonvisualobject
    private string codes[]
    private decimal{4} rates[]
end type

public subroutine set (string code, decimal{4} rate)
    long next
    next = UpperBound(codes) + 1
    codes[next] = code
    rates[next] = rate
end subroutine

private function decimal{4} rate (readonly string code)
    long i
    for i = 1 to UpperBound(codes)
        if codes[i] = code then return rates[i]
    end for
    return 0
end function

public function decimal{2} change (decimal{2} amount, string given, string wanted, ref decimal{2} fees)
    decimal{2} result, fee
    if given = wanted then return amount
    result = Round(amount * rate(wanted) / rate(given), 2)
    fee = Max(0.5, Round(result * 0.0125, 2))
    if fee > result then fee = result
    fees += fee
    return result - fee
end function
