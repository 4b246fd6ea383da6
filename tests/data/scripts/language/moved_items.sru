// Loops that take items out of arrays, or put one in.
type entry from structure
    string name
    decimal{2} price
end type

// A structure with a function that moves it.
type place from nonvisualobject autoinstantiate
    long number
end type

public function long number_after_a_shift (ref place all[])
    long i
    for i = 1 to UpperBound(all) - 1
        all[i] = all[i + 1]
    end for
    return number
end function

type thing from nonvisualobject
    string name
end type

on thing.destroy
    ended += name + " at " + String(counter) + " "
end on

global type moved_items from nonvisualobject
    string texts[]
    private entry entries[]
    thing things[]
    any anys[]
    date days[]
end type

shared string ended
shared long counter

private function string all_texts ()
    string all
    long i
    for i = 1 to UpperBound(texts)
        all += texts[i] + " "
    end for
    return all
end function

private function string all_entries ()
    string all
    long i
    for i = 1 to UpperBound(entries)
        all += entries[i].name + String(entries[i].price) + " "
    end for
    return all
end function

private subroutine fill (long count)
    string no_texts[]
    entry no_entries[]
    any no_anys[]
    date no_days[]
    long i
    texts = no_texts
    entries = no_entries
    anys = no_anys
    days = no_days
    for i = 1 to count
        texts[i] = "t" + String(i)
        entries[i].name = "e"
        entries[i].price = i / 2
        days[i] = Date(2026, 1, i)
        if Mod(i, 2) = 0 then anys[i] = "a" + String(i) else anys[i] = i
    end for
end subroutine

private function string take_first ()
    string rest[], first = texts[1]
    int i
    for i = 2 to UpperBound(texts)
        rest[i - 1] = texts[i]
    end for
    texts = rest
    return first + String(i)
end function

private subroutine take_out (ref entry list[], long gone)
    entry rest[]
    long i
    for i = 1 to UpperBound(list)
        if i <> gone then rest[UpperBound(rest) + 1] = list[i]
    end for
    list = rest
end subroutine

private subroutine put_in (long at)
    long i
    entry fresh
    for i = UpperBound(texts) to at step -1
        texts[i + 1] = texts[i]
        entries[i + 1].price = i
    end for
    for i = UpperBound(entries) - 1 to at step -1
        entries[i + 1] = entries[i]
    end for
    texts[at] = "new"
    entries[at] = fresh
end subroutine

public subroutine test_take_out_and_put_in ()
    long round
    for round = 1 to 3
        fill(5)
        take_first()                        // => t16
        take_first() + all_texts()          // => t25t3 t4 t5 
        take_out(entries, 1)
        take_out(entries, 3)
        take_out(entries, 9)
        all_entries()                       // => e1.00 e1.50 e2.50 
        put_in(2)
        all_texts()                         // => t3 new t4 t5 
        all_entries()                       // => e1.00 0.00 e1.50 e2.00 
    end for
end subroutine

public subroutine test_move_any_and_dates ()
    long i
    fill(6)
    i = 2
    while i < UpperBound(anys)
        anys[i] = anys[i + 1]
        days[i] = days[i + 1]
        i++
    end while
    for i = 1 to 5
        days[i] = days[i + 1]
    end for
    for i = 5 to 1 step -1
        anys[i + 1] = anys[i]
    end for
    String(anys[1]) + String(anys[2]) + String(anys[3]) + String(anys[6])    // => 113a6
    String(Day(days[1])) + String(Day(days[4])) + String(Day(days[6]))       // => 366
end subroutine

// Long arrays lie in several pieces of memory.
public subroutine test_move_many_items ()
    long i, at_place
    fill(30)
    for i = 30 to 3 step -1
        texts[i + 1] = texts[i]
    end for
    for i = 4 to 31
        if texts[i] = "t" + String(i - 1) then at_place++
    end for
    texts[2] + texts[3] + String(at_place)  // => t2t328
    for i = 3 to 30
        texts[i] = texts[i + 1]
    end for
    for i = 1 to 30
        if texts[i] = "t" + String(i) then at_place++
    end for
    texts[31] + String(at_place)            // => t3058
end subroutine

// Several arrays with the same subscripts, of which one is too short.
public subroutine test_move_items_side_by_side ()
    long i, counts[] = {1, 2, 3, 4, 5, 6}, half = 2
    string some[] = {"a", "b", "c", "d"}, rest[]
    fill(6)
    for i = 6 to 3 step -1
        texts[i + 1] = texts[i]
        counts[i + 1] = counts[i]
    end for
    all_texts() + String(counts[3] * 100 + counts[4] * 10 + counts[7])      // => t1 t2 t3 t3 t4 t5 t6 336
    try
        for i = 1 to 6
            counts[i] = counts[i + 1]
            some[i] = some[i + 1]
        end for
    catch (runtimeerror e)
        String(i) + some[1] + some[3] + String(counts[4])                   // => 4bd4
    end try
    for i = half + 1 to UpperBound(some)
        rest[i - half] = some[i]
    end for
    rest[1] + rest[2] + String(UpperBound(rest))                            // => dd2
end subroutine

// Upwards, each round copies what the one before has written.
public subroutine test_repeat_an_item ()
    long numbers[] = {7, 2, 3, 4, 5, 6, 8, 9, 10, 11}, i, sum
    fill(4)
    for i = 1 to 9
        numbers[i + 1] = numbers[i]
    end for
    for i = 1 to 4
        texts[i + 1] = texts[i]
    end for
    for i = 1 to 10
        sum += numbers[i]
    end for
    sum                                     // => 70
    all_texts()                             // => t1 t1 t1 t1 t1 
end subroutine

// An object ends in the round that overwrites its last place.
public subroutine test_end_objects_in_their_round ()
    thing kept
    long i
    for i = 1 to 5
        things[i] = create thing
        things[i].name = String(i)
    end for
    kept = things[2]
    for counter = 1 to 4
        things[counter] = things[counter + 1]
    end for
    ended                                   // => 1 at 1 
    kept.name + things[4].name              // => 25
    ended = ""
    thing rest[]
    for counter = 3 to 5
        rest[counter - 2] = things[counter]
    end for
    things = rest
    ended + "at last " + String(counter)    // => 3 at 6 at last 6
    ended = ""
end subroutine

public subroutine test_stop_at_an_error ()
    long from[] = {1, 2, 3, 4, 5}, to[8], i
    try
        for i = 1 to 8
            to[i] = from[i + 1]
        end for
    catch (runtimeerror e)
        i                                   // => 5
    end try
    to[3] * 100 + to[4] * 10 + to[5]        // => 450
    try
        for i = 4 to 9
            to[i] = from[1]
            to[i] = from[i - 3]
        end for
    catch (runtimeerror e2)
        i                                   // => 9
    end try
end subroutine

private function string shifted ()
    long i
    for i = 1 to UpperBound(texts) - 1
        texts[i] = texts[i + 1]
    end for
    return texts[1]
end function

private function string seen_through_a_shift (string list[])
    string all = shifted()
    return all + list[1] + list[5]
end function

// Whoever has got an item, or borrows the array, keeps what there was.
public subroutine test_move_what_others_use ()
    place places[]
    fill(5)
    texts[1] + shifted() + texts[1]         // => t1t2t2
    seen_through_a_shift(texts)             // => t3t2t5
    places[1].number = 1
    places[2].number = 2
    places[3].number = 3
    places[4].number = 4
    places[2].number_after_a_shift(places)  // => 2
end subroutine

private subroutine begin_with (ref string list[], string first)
    list[1] = first
end subroutine

// The target had been handed out before.
public subroutine test_move_after_a_reference ()
    string all[] = {"a", "b", "c", "d", "e"}, rest[]
    long i
    begin_with(rest, "x")
    for i = 2 to UpperBound(all)
        rest[i] = all[i]
    end for
    all = rest
    all[1] + all[2] + all[5]                // => xbe
    UpperBound(all)                         // => 5
end subroutine
