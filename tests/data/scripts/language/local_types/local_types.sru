// Another type of the same name.
type point from structure
    string x
end type

global type local_types from nonvisualobject
end type

public subroutine test_fields_whose_types_belong_to_another_entry ()
    holder it = create holder
    point own
    own.x = "own"
    it.origin.x = 5
    it.path[2] = it.origin
    it.mirror(it.path[2])
    it.path[2].x + it.sum(it.origin) * 10    // => 45
    it.help = it.hire()
    it.help.corner = it.origin
    it.help.doubled() + it.help.corner.x     // => 11
    it.feeling = holder`mood.angry           // => true
    it.part = create holder`part
    it.part.label + own.x                    // => partown
    holder`point copy = it.origin
    copy.x + origin_x()                      // => 7
end subroutine

public subroutine test_through_a_descendant ()
    heir it = create heir
    it.origin.x = 1
    it.inherited()                           // => 10
    it.weighed()                             // => 2
    it.sum(it.origin)                        // => 10
    it.furnish()
    it.part.label                            // => part
    it.dynamic calmed(it.feeling)
    it.feeling = holder`mood.calm            // => true
    extended better = create extended
    it = better
    it.furnish()
    it.part.label                            // => extended
    better.part.shown = 5
    better.part.shout() + String(better.part.shown)  // => EXTENDED5
    extended`part own = better.part
    better.part = own
    better = create changed
    better.furnish()
    better.part.shout()                      // => EXTENDED
    better.part.ClassName()                  // => part
    better.add()
    better.added.label                       // => changed
end subroutine

public subroutine test_classes_by_name ()
    heir it = create using "heir"
    bystander used_by_ancestor = it.make("bystander")
    IsValid(used_by_ancestor)                // => true
    it.make("holder").ClassName()            // => holder
    it.help = it.make("helper")
    it.help.doubled()                        // => 6
end subroutine
