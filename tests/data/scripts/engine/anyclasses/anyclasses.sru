// What an any holds keeps its class on the way from one entry to another.
global type anyclasses from nonvisualobject
end type

public subroutine test_items ()
    giver other = create giver
    any held = other.give("item")
    color it = held
    it = color.blue                 // => true
    held = color.blue               // => true
    held <> color.blue              // => false
    held = other.paint
    held = color.green              // => true
    held = other.give("null item")
    it = held
    IsNull(it)                      // => true
    held = other.give("mood")
    it = held                       // fails 19
    held = color.green              // => error 40
    held = other.give("item")
    held > color.red                // => error 41
end subroutine

public subroutine test_items_in_calls_by_name ()
    giver other = create giver
    any held = other.give("item")
    color it = color.blue
    other.dynamic is_blue(held)             // => true
    other.dynamic is_blue(color.blue)       // => true
    other.dynamic is_blue(other.paint)      // => false
    other.dynamic holds_blue(held)          // => true
    other.dynamic holds_blue(it)            // => true
    other.dynamic holds_blue(other.paint)   // => false
    other.holds_blue(it)                    // => true
    other.dynamic favourite() = color.blue  // => true
    it = other.dynamic favourite()
    held = other.give("mood")
    other.dynamic is_blue(held)             // => error 65
end subroutine

public subroutine test_arrays_of_items ()
    giver other = create giver
    color paints[] = other.give("items")
    paints[2] = color.blue          // => true
    paints = other.give("mixed items")
    paints[1] = color.green         // => true
    paints = other.give("any items")
    paints[1] = color.green         // => true
    IsNull(paints[2])               // => true
    any mixed[] = other.give("items")
    mixed[2] = color.blue           // => true
    spot made = other.give("fields")
    made.paint = color.green        // => true
end subroutine

public subroutine test_objects ()
    giver other = create giver
    any held = other.give("object")
    thing it = held
    held = it                       // => true
    held <> other                   // => true
    other.dynamic is_there(held)    // => true
    held = other.give("no object")
    it = held
    IsValid(it)                     // => false
    other.dynamic is_there(held)    // => false
    thing things[] = other.give("objects")
    things[1].name                  // => thing
    things = other.give("any objects")
    IsValid(things[1])              // => false
    things[2].name                  // => thing
    spot spots[] = other.give("structures")
    spots[1].x + spots[1].x         // => 14
    spots = other.give("objects")   // fails 40
end subroutine

public subroutine test_structures_are_compared_by_their_fields ()
    giver other = create giver
    spot it
    any held = other.give("structure"), same = other.give("structure")
    held = same                     // => true
    held <> same                    // => false
    held = it                       // => false
    it.x = 7
    held = it                       // => true
    held = other                    // => false
    it.x = null
    held = it                       // => null boolean
end subroutine
