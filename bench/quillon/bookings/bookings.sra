global type booking from structure
    string kind
    long amount
    long day
end type
global type bookings from application
end type

public function booking read_booking (long i)
    booking made
    case Mod(i, 4)
        when 0
            made.kind = "rent"
        when 1
            made.kind = "sale"
        when 2
            made.kind = "wage"
        else
            made.kind = "other"
    end case
    made.amount = Mod(i * 37, 1000)
    made.day = Mod(i, 365) + 1
    return made
end function

event open
    booking one
    long i, month, sums[12], total = 0
    for i = 1 to 400000
        one = read_booking(i)
        month = Int((one.day - 1) / 31) + 1
        case one.kind
            when "sale"
                sums[month] += one.amount
            when "rent", "wage"
                sums[month] -= one.amount
        end case
    end for
    for i = 1 to 12
        total += sums[i] * i
    end for
    MessageBox("", String(total))
end event
