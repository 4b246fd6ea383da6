// Match.
global type patterns from nonvisualobject
end type

public subroutine test_items ()
    Match("invoice", "voi")                                         // => true
    Match("invoice", "VOI")                                         // => false
    Match("invoice", "^voi")                                        // => false
    Match("invoice", "^in.*ce$")                                    // => true
    Match("a^b$c", "a^b$c")                                         // => true
    Match("5$", "5\$")                                              // => true
    Match("a.b", "^a\.b$")                                          // => true
    Match("axb", "^a\.b$")                                          // => false
    Match("a~nb", "^a.b$")                                          // => true
    Match("AB-12", "^[A-Z][A-Z]-[0-9]+$")                           // => true
    Match("AB-", "^[A-Z][A-Z]-[0-9]+$")                             // => false
    Match("color", "^colou?r$")                                     // => true
    Match("123", "[^0-9]")                                          // => false
    Match("-]*", "^[a-][\]][*]$")                                   // => true
    Match("😁", "^[😀-😂]$")                                           // => true
    Match("😁", "^..$")                                              // => false
    MatchW("é", "[à-ÿ]")                                            // => true
end subroutine

public subroutine test_nothing_and_wrong_patterns ()
    Match("abc", "")                                                // => false
    Match("", "a*")                                                 // => false
    Match(null, "a")                                                // => null boolean
    Match("a", null)                                                // => null boolean
    Match("a\", "a\")                                               // => false
    Match("[a", "[a")                                               // => false
    Match("a[]", "a[]")                                             // => false
    Match("b", "[^z-a]")                                            // => false
    Match("*a", "*a")                                               // => false
    Match("aa", "a**")                                              // => false
end subroutine

// Who tried one way after the other would not live to see the answer.
public subroutine test_long_patterns ()
    Match(Fill("a", 2000), Fill("a*", 400) + "b")                   // => false
    Match(Fill("a", 2000) + "b", Fill("a*", 400) + "b")             // => true
end subroutine
