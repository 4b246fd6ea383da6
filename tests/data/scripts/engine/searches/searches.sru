// Loops that look for a text find the same in each round, whatever the texts are made of.
global type searches from nonvisualobject
    private long own_numbers[]
    private string own[]
    private string wanted
end type

// Where the text stands among all that could be taken for it, many times over.
private function long place_of (string names[], string name)
    long i
    for i = 1 to UpperBound(names)
        if names[i] = name then return i
    end for
    return -i
end function

private function string places (string names[])
    long i, n
    string result
    for n = 1 to 100
        result = ""
        for i = 1 to UpperBound(names)
            result += String(place_of(names, names[i])) + " "
        end for
    end for
    return result
end function

public subroutine test_all_lengths ()
    string names[]
    long i
    for i = 1 to 40
        names[i] = Left("customer number one hundred and so on", i - 1)
    end for
    places(names)                               // => "1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 21 22 23 24 25 26 27 28 29 30 31 32 33 34 35 36 37 38 38 38 "
    place_of(names, "customer number on")       // => 19
    place_of(names, "customer numbers")         // => -41
    names[19] = null
    place_of(names, "customer number one")      // => 20
end subroutine

// Letters that don't count, or that other ones stand for.
public subroutine test_letters ()
    string names[] = {"abc", "ab" + Char(1) + "c", "ABC", "abcé", "abce" + Char(769), "é", "", Char(1)}
    string more[] = {"customer", "customeré", "customer" + Char(1), "e" + Char(769), "e", "customere" + Char(769)}
    places(names)                               // => "1 1 3 4 4 6 7 7 "
    places(more)                                // => "1 2 1 4 5 2 "
    place_of(names, "Abc")                      // => -9
end subroutine

public subroutine test_many_names ()
    string names[]
    long i
    for i = 1 to 600
        names[i] = "name" + String(i)
    end for
    place_of(names, "name599")                  // => 599
end subroutine

public subroutine test_rounds ()
    string names[], some[5]
    long i, n, met, last, rounds, sum
    for i = 1 to 100
        names[i] = "article" + String(Mod(i, 10))
    end for
    some[4] = "x"
    for n = 1 to 200
        rounds = 0
        met = 0
        for i = 1 to 100
            if names[i] = "article7" then met++
        end for
        last = i
        for i = n to 95
            if "article3" = names[i] then exit
        end for
        met += i * 100
        for i = 1 to 5
            if some[i] = "x" then exit
            rounds++
        end for
        sum = Mod(sum * 7 + met, 1000003)
    end for
    sum                                         // => 56736
    last                                        // => 101
    i                                           // => 4
    rounds                                      // => 3
end subroutine

// What is wanted is an item, too, which may not be there.
public subroutine test_wanted_items ()
    string names[], fields[]
    search_part parts[], some[3]
    long numbers[], i, n, met, errors
    for i = 1 to 40
        names[i] = "name" + String(i)
        parts[i].name = names[i]
        numbers[i] = i * 3
    end for
    for n = 1 to 200
        fields[2] = "name" + String(Mod(n, 50))
        some[3].name = fields[2]
        for i = 1 to UpperBound(names)
            if names[i] = fields[2] then exit
        end for
        met += i
        for i = 1 to UpperBound(parts)
            if some[3].name = parts[i].name then exit
        end for
        met += i
        for i = 1 to 40
            if numbers[i] = numbers[Mod(n, 9) + 1] then exit
        end for
        met += i
        try
            for i = 1 to UpperBound(names)
                if names[i] = fields[Mod(n, 4)] then exit
            end for
            met += i
        catch (runtimeerror e)
            errors += i
        end try
    end for
    met                                         // => 14135
    errors                                      // => 100
end subroutine

public subroutine test_ends ()
    string names[] = {"a", "b", "c"}
    long i, n, errors, last
    for n = 1 to 300
        last = 3
        if Mod(n, 100) = 0 then last = 4
        try
            for i = 1 to last
                if names[i] = "d" then exit
            end for
        catch (runtimeerror e)
            errors += e.number * 1000 + i
        end try
        try
            for i = Mod(n, 2) to 3
                if names[i] = "b" then exit
            end for
        catch (runtimeerror e)
            errors++
        end try
    end for
    errors                                      // => 9162
end subroutine

// The objects of some items are missing, or of another class.
public subroutine test_fields ()
    search_part parts[]
    search_item items[], one
    string name
    long i, n, errors, met
    for i = 1 to 30
        parts[i].name = "part" + String(i)
        if Mod(i, 2) = 0 then one = create search_item else one = create search_other_item
        one.name = "item" + String(i)
        items[i] = one
    end for
    items[20] = null
    for n = 1 to 300
        name = "part" + String(Mod(n, 33))
        for i = 1 to UpperBound(parts)
            if parts[i].name = name then exit
        end for
        met += i
        name = "item" + String(Mod(n, 22))
        try
            for i = 1 to UpperBound(items)
                if items[i].name = name then exit
            end for
            met += i
        catch (runtimeerror e)
            errors += i
        end try
    end for
    met                                         // => 7603
    errors                                      // => 780
end subroutine

private subroutine find_own (ref string others[], ref long own_place, ref long other_place)
    for own_place = 1 to UpperBound(own)
        if own[own_place] = wanted then exit
    end for
    long i
    for i = 1 to UpperBound(others)
        if others[i] = wanted then exit
    end for
    other_place = i
end subroutine

// Both sides of AND are computed, whatever the text is.
public subroutine test_conditions ()
    search_part parts[]
    search_item items[]
    string names[]
    long numbers[], i, n, errors, met
    for i = 1 to 30
        parts[i].name = "part" + String(Mod(i, 9))
        parts[i].number = i
        names[i] = parts[i].name
        if i < 28 then numbers[i] = i
        items[i] = create search_item
        items[i].number = Mod(i, 4)
    end for
    parts[15].number = null
    for n = 1 to 300
        for i = 1 to UpperBound(parts)
            if parts[i].name = "part3" and parts[i].number > 12 then met += i
            if parts[i].number > Mod(n, 30) and "part7" = parts[i].name then exit
        end for
        met += i * 100
        for i = 1 to 30
            if parts[i].number > n and parts[i].name = "part7" and parts[i].number < 50 then exit
        end for
        met += i * 100
        try
            for i = 1 to UpperBound(names)
                if names[i] = "part5" and numbers[i] > Mod(n, 40) then exit
            end for
            met += i
        catch (runtimeerror e)
            errors += i
        end try
        try
            if n = 200 then items[8] = null
            for i = 1 to UpperBound(names)
                if items[i].number = 2 and names[i] = "part6" then exit
            end for
            met += i
        catch (runtimeerror e)
            errors += i
        end try
    end for
    met                                         // => 1478753
    errors                                      // => 3332
end subroutine

public subroutine test_numbers ()
    search_item items[]
    search_part parts[50]
    long numbers[], i, n, errors, met, number
    int k
    for i = 1 to 50
        items[i] = create search_item
        items[i].number = Mod(i * 7, 50)
        parts[i].number = items[i].number
        parts[i].name = String(Mod(i, 5))
        numbers[i] = -i
        own_numbers[i] = i * 2
    end for
    numbers[20] = null
    parts[21].number = null
    for n = 1 to 300
        number = Mod(n, 60)
        if n = 250 then items[30] = null
        try
            for i = 1 to UpperBound(items)
                if items[i].number = number then met += i
            end for
        catch (runtimeerror e)
            errors += i
        end try
        for k = 1 to 50
            if number = parts[k].number and parts[k].name = "3" then exit
        end for
        met += k
        for k = 1 to 50
            if parts[k].number = 0 and (parts[k].name = "3" or number > 30) then exit
        end for
        met += k
        for i = 1 to 50
            if numbers[i] = 0 - number or own_numbers[i] = number then met += i
            if own_numbers[i] = number then exit
        end for
        met += i
        i = 1
        while i <= UpperBound(own_numbers)
            if own_numbers[i] = number then exit
            i++
        end while
        met += i
        for i = 1 to 50
            if numbers[i] = i then met += 1000
            if own_numbers[i] = i then met += 1000
        end for
    end for
    met                                         // => 60335
    errors                                      // => 1530
end subroutine

public subroutine test_while ()
    string names[]
    long i, n, met
    int k
    for i = 1 to 30
        names[i] = String(Mod(i * 7, 30))
    end for
    for n = 1 to 300
        i = 1
        while i <= UpperBound(names)
            if names[i] = "17" then exit
            i++
        end while
        met += i
        k = 1
        while k <= UpperBound(names)
            if names[k] = String(Mod(n, 35)) then met += k
            if names[k] = "12" then names[UpperBound(names) + 1] = "12"
            if UpperBound(names) > 500 then exit
            k++
        end while
        met += k
    end for
    met                                         // => 4121
end subroutine

// An int can't count beyond 32767.
public subroutine test_short_counters ()
    string names[]
    int i, n
    long last = 40000, met
    for n = 1 to 3
        names[n * 12000] = "x"
    end for
    for i = 1 to 100
        own[i] = String(Mod(i, 10))
    end for
    wanted = "7"
    for n = 1 to 300
        for i = 1 to 100
            if own[i] = wanted then met += i
        end for
    end for
    for i = 1 to UpperBound(names)
        if names[i] = "x" then met += i
    end for
    for i = 30000 to last
        if names[i] = "y" then exit
    end for
    met                                         // => 192000
    i                                           // => 32767
end subroutine

public subroutine test_own_fields ()
    string others[]
    long i, at, at_other, sum
    for i = 1 to 50
        own[i] = "n" + String(i)
        others[51 - i] = own[i]
    end for
    for i = 1 to 200
        wanted = "n" + String(Mod(i, 60))
        find_own(others, at, at_other)
        sum = Mod(sum * 7 + at * 100 + at_other, 1000003)
    end for
    sum                                         // => 731282
end subroutine
