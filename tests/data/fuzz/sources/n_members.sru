namespace shop
using stock

type mood from enumeration
    calm, angry
end type

type point from structure
    long x, more[]
    blob{4} tag
end type

type base from nonvisualobject
    string note = null
    point places[2]
end type

event constructor
end event

event type long[] weighed (long grams, ref string text)
    return {grams, null}
end event

global type n_members from base
    transaction db
    declare rows cursor for select a from t where b = :note using db;
end type

event weighed
    call super::weighed
    any it = this
    it.dynamic take(grams, places[1].more[2], mood.angry, {"a", 1})
    open rows;
    fetch rows into :places[2].x;
    close rows;
    places[1].x = Len(it.dynamic other(text))
end event

event destructor
    case mood.calm
        when angry
            note = "angry"
    end case
end event
