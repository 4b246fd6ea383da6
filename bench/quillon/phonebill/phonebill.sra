// Prices calls by country and time of day.
global type phonebill from application
    private table_of prices, totals
end type

event open
    long i, customer, seconds
    int out
    string number, name
    decimal{2} price, sum, all_calls
    prices = create table_of
    totals = create table_of
    prices.put("1", 0.09)
    prices.put("44", 0.12)
    prices.put("49", 0.07)
    prices.put("33", 0.11)
    prices.put("351", 0.25)
    prices.put("7", 0.4)
    for i = 1 to 150000
        customer = Mod(i * 7, 12) + 1
        number = number_of(i)
        seconds = Mod(i * 13, 900) + 1
        price = price_of(number, seconds, Time(Mod(i, 24), Mod(i * 7, 60), 0))
        name = "customer" + String(customer)
        sum = 0
        if totals.has(name) then sum = totals.get(name)
        sum += price
        totals.put(name, sum)
        all_calls += price
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    for i = 1 to 12
        sum = totals.get("customer" + String(i))
        FileWriteEx(out, Blob(String(i) + ": " + String(sum, "0.00") + "~n", encodingutf8))
    end for
    FileWriteEx(out, Blob("all " + String(all_calls, "0.00") + "~n", encodingutf8))
end event

private function string number_of (long i)
    case Mod(i, 6)
        when 0
            return "+1 555 " + String(i)
        when 1
            return "0044-20-" + String(i)
        when 2
            return "+49 (30) " + String(i)
        when 3
            return "+33." + String(i)
        when 4
            return "00351 " + String(i)
    end case
    return "+7 " + String(i)
end function

private function string normal (string number)
    string result, c
    long i
    if Left(number, 2) = "00" then number = "+" + Mid(number, 3)
    for i = 2 to Len(number)
        c = Mid(number, i, 1)
        if c >= "0" and c <= "9" then result += c
    end for
    return result
end function

private function decimal{2} price_of (string number, long seconds, time started)
    string digits
    long n, minutes
    decimal{4} per_minute = 0.5
    decimal{2} result
    digits = normal(number)
    for n = 3 to 1 step -1
        if prices.has(Left(digits, n)) then
            per_minute = prices.get(Left(digits, n))
            exit
        end if
    end for
    if started >= Time(20, 0, 0) or started < Time(7, 0, 0) then per_minute = per_minute / 2
    minutes = Ceiling(seconds / 60)
    result = minutes * per_minute
    return result + 0.05
end function
