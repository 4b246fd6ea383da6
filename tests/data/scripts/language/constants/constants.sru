global type constants from limits
    constant long thrice = most * 3
    constant long lowest = -twice
    constant decimal gross = 1 + vat
    constant double half = 1 / 2
    constant string label = "in " + unit
    long start = limits.most + pages
    long table[pages], sizes[] = {most, twice}
    date first = Date(day)
end type

shared constant string day = "2026-01-02"
shared constant long stride = 5

public subroutine test_are_made_of_others ()
    constant long one = 1, two = one + one
    constant decimal{1} rounded = 1.26
    long few[0 to two]
    thrice                                  // => long 300
    lowest                                  // => long -200
    gross                                   // => decimal 1.19
    half                                    // => double 0.5
    label                                   // => in kg
    start                                   // => 103
    UpperBound(table)                       // => 3
    UpperBound(few)                         // => 2
    sizes[2]                                // => 200
    first                                   // => date 2026-01-02
    two                                     // => long 2
    rounded                                 // => decimal 1.3
    limits.twice                            // => long 200
end subroutine

public subroutine test_are_hidden_by_variables ()
    long i, rounds, stride = 1
    for i = 1 to 10 step stride
        rounds++
    end for
    rounds                                  // => 10
end subroutine

// What has no variables is calculated beforehand, as a running script would.
public subroutine test_results_of_literals ()
    double tenth = 0.1, radian = 3.14159265358979 / 180
    int cut = 30000 + 30000
    radian                                  // => double 0.0174532925199433
    tenth * (1 / 2)                         // => double 0.05
    1.0 / 3                                 // => decimal 0.333333333333333333333333333333333
    -gross * 2.50                           // => decimal -2.9750
    2000000000 + 2000000000                 // => long -294967296
    cut                                     // => -5536
    5 / (3 - 3)                             // => error 1
    99999999999999999999999.0 * 99999999999999999999999.0 // => error 25
end subroutine
