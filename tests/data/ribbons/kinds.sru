// All functions for one kind of item, which stands @IN@ something or nothing.
global type kinds from nonvisualobject
end type

public subroutine test_functions ()
    ribbonbar bar = create ribbonbar
    long category, panel, first, between, last
    string all
    ribbon@KIND@item found = create ribbon@KIND@item
    ribbon@KIND@item made = create ribbon@KIND@item
    category = bar.insertcategorylast("Home")
    panel = bar.insertpanellast(category, "Orders")
    last = bar.insert@KIND@last(@IN@"Last")
    first = bar.insert@KIND@first(@IN@"First")
    between = bar.insert@KIND@(@IN@last, "Between")
    all = bar.exportjson()
    Pos(all, "First") < Pos(all, "Between") and Pos(all, "Between") < Pos(all, "Last")  // => boolean true

    bar.get@KIND@("Between", found)             // => integer 1
    found.itemhandle = between                  // => boolean true
    found.tag = "mine"
    bar.set@KIND@(found)                        // => integer 1
    bar.get@KIND@(between, found)               // => integer 1
    found.tag                                   // => mine
    made.tag = "another"
    bar.set@KIND@(last, made)                   // => integer 1
    bar.get@KIND@(last, found)                  // => integer 1
    found.tag                                   // => another
    bar.insert@KIND@last(@IN@made) > last       // => boolean true
    bar.insert@KIND@first(@IN@made) > last      // => boolean true
    bar.insert@KIND@(@IN@first, made) > last    // => boolean true
    bar.insert@KIND@(@IN@0, made)               // => long -1

    bar.delete@KIND@(between)                   // => integer 1
    bar.delete@KIND@(between)                   // => integer -1
    bar.get@KIND@(between, found)               // => integer -1
    bar.set@KIND@(between, made)                // => integer -1
    bar.set@KIND@(made)                         // => integer -1
end subroutine
