// These make the numbers of types differ from those of the other entry.
type mood from enumeration
    calm, angry
end type
type stranger from nonvisualobject
end type

global type giver from nonvisualobject
    color paint = color.green
    thing one, none
end type

public function any give (string what)
    color paints[] = {color.red, color.blue}, unknown = null
    thing things[] = {create thing}
    spot spots[]
    any mixed[]
    spots[1].x = 7
    one = things[1]
    case what
        when "item"
            return color.blue
        when "null item"
            return unknown
        when "mood"
            return angry
        when "items"
            return paints
        when "mixed items"
            return {paint, color.blue}
        when "fields"
            mixed[1] = 5
            mixed[2] = paint
            return mixed
        when "any items"
            mixed[1] = paint
            mixed[2] = unknown
            return mixed
        when "object"
            return one
        when "no object"
            return none
        when "objects"
            return things
        when "any objects"
            mixed[1] = none
            mixed[2] = one
            return mixed
        when "structure"
            return spots[1]
    end case
    return spots
end function

public function color favourite ()
    return color.blue
end function

public function boolean is_blue (color it)
    return it = color.blue
end function

public function boolean holds_blue (any it)
    return it = color.blue
end function

public function boolean is_there (thing it)
    return IsValid(it)
end function
