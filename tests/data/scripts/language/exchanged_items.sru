// Structures and objects of an array that change places.
type entry from structure
    string name
    decimal{2} price
end type

// A structure with a function that moves it.
type place from nonvisualobject autoinstantiate
    long number
end type

public function long number_after_an_exchange (ref place all[])
    place kept
    kept = all[1]
    all[1] = all[2]
    all[2] = kept
    return number * 10 + kept.number
end function

type thing from nonvisualobject
    string name
end type

on thing.destroy
    ended += name
end on

type order from structure
    thing owner
    entry article
    long number
end type

global type exchanged_items from nonvisualobject
    private entry entries[]
    private thing things[]
end type

shared string ended

private function string all_entries ()
    string all
    long i
    for i = 1 to UpperBound(entries)
        all += entries[i].name + String(entries[i].price) + " "
    end for
    return Trim(all)
end function

private subroutine fill ()
    entry none[]
    long i
    entries = none
    for i = 1 to 4
        entries[i].name = "e" + String(i)
        entries[i].price = i
    end for
end subroutine

// Gives the last one that was moved.
private function string turn_round (ref entry list[])
    entry kept
    int first, last
    last = UpperBound(list)
    for first = 1 to 2
        kept = list[first]
        list[first] = list[last]
        list[last] = kept
        last = last - 1
    end for
    return kept.name
end function

private function string exchange_first ()
    entry kept
    kept = entries[1]
    entries[1] = entries[2]
    entries[2] = kept
    kept.name = "changed"
    return all_entries()
end function

private function string change_through (ref decimal{2} price)
    string all
    all = exchange_first()
    price = 7
    return all
end function

public subroutine test_exchange ()
    fill()
    exchange_first()                        // => e22.00 e11.00 e33.00 e44.00
    turn_round(entries)                     // => e1
    all_entries()                           // => e44.00 e33.00 e11.00 e22.00
end subroutine

// Whoever has got a text, a field or the object itself keeps what there was.
public subroutine test_exchange_what_others_use ()
    place places[]
    fill()
    entries[1].name + exchange_first() + entries[1].name    // => e1e22.00 e11.00 e33.00 e44.00e2
    change_through(entries[1].price)        // => e11.00 e22.00 e33.00 e44.00
    all_entries()                           // => e11.00 e22.00 e33.00 e44.00
    places[1].number = 1
    places[2].number = 2
    places[1].number_after_an_exchange(places)  // => 11
end subroutine

// The variable holds what it was given last.
private function string exchange_things ()
    thing kept, none[]
    int i
    ended = ""
    for i = 1 to 3
        things[i] = create thing
        things[i].name = String(i)
    end for
    for i = 1 to 2
        kept = things[i]
        things[i] = things[i + 1]
        things[i + 1] = kept
    end for
    ended += things[1].name + things[2].name + things[3].name + ":"
    things = none
    return ended
end function

public subroutine test_exchange_objects ()
    exchange_things()                       // => 231:23
    ended                                   // => 231:231
end subroutine

// Outside of the array nothing has moved.
public subroutine test_exchange_with_nothing ()
    entry kept
    long i = 5
    fill()
    try
        kept = entries[1]
        entries[1] = entries[i]
        entries[i] = kept
    catch (runtimeerror e)
        all_entries()                       // => e11.00 e22.00 e33.00 e44.00
        kept.name                           // => e1
    end try
end subroutine

private subroutine rename (ref entry renamed, string name)
    renamed.name = name
end subroutine

// The variable had been handed out before.
public subroutine test_exchange_after_a_reference ()
    entry kept
    fill()
    rename(kept, "x")
    kept = entries[1]
    entries[1] = entries[2]
    entries[2] = kept
    all_entries()                           // => e22.00 e11.00 e33.00 e44.00
end subroutine

private function string exchange_texts (ref string texts[], long other)
    string kept, last
    long i
    for i = 1 to 2
        kept = texts[1]
        texts[1] = texts[other]
        texts[other] = kept
    end for
    last = texts[2]
    texts[2] = texts[other]
    texts[other] = last
    return last + String(texts[1]) + String(texts[2]) + String(texts[3])
end function

public subroutine test_exchange_texts ()
    string texts[], unknown, joined
    unknown = null
    texts = {"on" + "e", "two" + joined, "th" + "ree"}
    texts[1] + exchange_texts(texts, 3) + texts[2]  // => onetwoonethreetwothree
    texts[1] = "f" + String(4)
    joined = texts[1] + texts[2] + texts[3]
    joined                                  // => f4threetwo
    texts[3] = unknown
    exchange_texts(texts, 3)                // => null
    IsNull(texts[2])                        // => true
    texts[3] + texts[1]                     // => threef4
    exchange_texts(texts, 4)                // => error 3
end subroutine

// An object ends with the last place that refers to it.
public subroutine test_exchange_with_objects_inside ()
    order list[], kept, fresh, none[]
    int i
    ended = ""
    for i = 1 to 4
        if i < 4 then
            list[i].owner = create thing
            list[i].owner.name = String(i)
        end if
        list[i].article.name = "a" + String(i)
        list[i].article.price = i
        list[i].number = i
    end for
    for i = 1 to 3
        kept = list[i]
        list[i] = list[i + 1]
        list[i + 1] = kept
    end for
    kept = fresh
    list[1].owner.name + list[1].article.name + String(list[1].number)      // => 2a22
    list[4].owner.name + list[4].article.name + String(list[4].article.price)   // => 1a11.00
    IsValid(list[3].owner)                  // => boolean false
    list[3].owner = list[1].owner
    list[1].owner = list[4].owner
    ended                                   // => ""
    list[4].owner = list[2].owner
    list[1].owner = list[2].owner
    ended                                   // => 1
    list = none
    ended                                   // => 123
end subroutine
