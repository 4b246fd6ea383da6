// Amounts in words, as on a cheque.
global type cheques from application
end type

event open
    long i, size = 0
    string told
    for i = 1 to 60000
        told = in_words(i * 37 + 5)
        size += Len(told)
    end for
    MessageBox("", told)
    MessageBox("", in_words(0) + "; " + in_words(13) + "; " + in_words(100) + "; " + in_words(2026) + "; " + in_words(1900000))
    MessageBox("", String(size))
end event

public function string in_words (long number)
    if number = 0 then return "zero"
    return Trim(part(number))
end function

private function string part (long number)
    string small[] = {"one", "two", "three", "four", "five", "six", "seven", "eight", "nine", "ten", "eleven", "twelve", "thirteen", "fourteen", "fifteen", "sixteen", "seventeen", "eighteen", "nineteen"}
    string tens[] = {"", "twenty", "thirty", "forty", "fifty", "sixty", "seventy", "eighty", "ninety"}
    if number = 0 then return ""
    if number < 20 then return small[number]
    if number < 100 then
        if Mod(number, 10) = 0 then return tens[number / 10]
        return tens[number / 10] + "-" + small[Mod(number, 10)]
    end if
    if number < 1000 then return Trim(small[number / 100] + " hundred " + part(Mod(number, 100)))
    if number < 1000000 then return Trim(part(number / 1000) + " thousand " + part(Mod(number, 1000)))
    return Trim(part(number / 1000000) + " million " + part(Mod(number, 1000000)))
end function
