global type components from nonvisualobject
    long count = 3
    string title
    reading latest
end type

public subroutine measure (long amount)
    latest.amount = amount
end subroutine

public function long measured ()
    return latest.amount
end function

public subroutine takes (nonvisualobject given)
end subroutine

public function nonvisualobject partner ()
    return create components
end function

public subroutine clear (reading given)
    given.amount = 0
end subroutine

public function boolean is_missing (reading given)
    return IsNull(given)
end function

public subroutine double_it (ref long number)
    number = 2 * number
end subroutine

public function long divide (long number)
    long zero = 0
    return number / zero
end function

shared classdefinition kept

public function string find ()
    string libraries[] = {"bank.ovl"}
    kept = FindClass("savings", libraries)
    return kept.name
end function

public function string look_into ()
    string told
    long i
    told = kept.name + " < " + kept.ancestor.name + ":"
    for i = 1 to UpperBound(kept.variablelist)
        if kept.variablelist[i].isuserdefined then told += " " + kept.variablelist[i].name
    end for
    for i = 1 to UpperBound(kept.routinelist)
        if kept.routinelist[i].islocallyscripted and Pos(kept.routinelist[i].source, "super") > 0 then told += " " + kept.routinelist[i].name
    end for
    return told
end function

public function string no_text ()
    return null
end function

public function any nothing ()
    return null
end function
