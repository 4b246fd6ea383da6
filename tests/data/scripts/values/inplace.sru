// What changes in place keeps its type and tells when it overflows, wherever it stands.
global type inplace from nonvisualobject
    real ratio = 3e38, ratios[1]
    any held
end type

public subroutine test_any_keeps_its_type ()
    any local
    int small = 41
    char letter = "a"
    held = small
    held++
    held                // => integer 42
    local = small
    local--
    local               // => integer 40
    held = letter
    held++              // fails 41
    held = held + 1     // fails 40
end subroutine

public subroutine test_real_overflow ()
    real local = 3e38, more = 3e38
    local += more       // fails 25
    ratio += more       // fails 25
    ratios[1] = 3e38
    ratios[1] += more   // fails 25
    ratio = 1.5
    ratio += 1
    ratio               // => real 2.5
end subroutine
