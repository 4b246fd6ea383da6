global type reception from nonvisualobject
    private room rooms[]
end type

event constructor
    int i
    for i = 1 to 24
        rooms[i] = create room
        rooms[i].beds = Mod(i, 3) + 1
        rooms[i].rate = 55 + rooms[i].beds * 18.50
    end for
end event

public function int book (date arrival, int nights, int guests)
    int i
    date departure
    departure = RelativeDate(arrival, nights)
    for i = 1 to UpperBound(rooms)
        if rooms[i].beds >= guests then
            if rooms[i].is_free(arrival, departure) then
                rooms[i].book(arrival, departure)
                return i
            end if
        end if
    end for
    return 0
end function

private function decimal{2} season_factor (date day)
    case Month(day)
        when 7, 8
            return 1.35
        when 12
            if Day(day) >= 20 then return 1.50
            return 1.10
        when 1 to 3
            return 0.85
        else
            return 1.00
    end case
end function

public function decimal{2} price (date arrival, int nights, int room_number)
    decimal{2} sum = 0, one
    int i
    date night
    for i = 0 to nights - 1
        night = RelativeDate(arrival, i)
        one = Round(rooms[room_number].rate * season_factor(night), 2)
        if DayNumber(night) = 1 then one -= 10
        sum += one
    end for
    if nights >= 7 then sum = Round(sum * 0.9, 2)
    return sum
end function
