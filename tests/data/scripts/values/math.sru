// The mathematical functions that have no opcode, or more to them than the C library does.
global type math from nonvisualobject
end type

public subroutine test_rounding ()
    Round(2.345, 2)                                                 // => decimal 2.35
    Round(-2.5, 0)                                                  // => decimal -3
    Round(1250, -2)                                                 // => decimal 1300
    Round(1.005e0, 2)                                               // => decimal 1.01
    Round(5, 2)                                                     // => decimal 5.00
    Round(null, 2)                                                  // => null decimal
    Truncate(-2.349, 2)                                             // => decimal -2.34
    Truncate(2.349, null)                                           // => null decimal
end subroutine

public subroutine test_signs_and_angles ()
    Sign(-0.001)                                                    // => integer -1
    Sign(-0e0)                                                      // => integer 0
    Sign(4294967296)                                                // => integer 1
    Sign(null)                                                      // => null integer
    ArcSin(1) = Pi(0.5)                                             // => true
    ArcCos(-1) = Pi(1)                                              // => true
    ArcTan(1) = Pi(0.25)                                            // => true
    ArcSin(null)                                                    // => null double
    ArcSin(1.01)                                                    // => error 107
    ArcCos(-2)                                                      // => error 107
end subroutine

public subroutine test_functions_of_variables ()
    double x = 2, unknown
    unknown = null
    Pi(x) = x * Pi(1)                                               // => true
    Pi(unknown)                                                     // => null double
    Round(Exp(Log(x)), 9)                                           // => decimal 2.000000000
    Round(Tan(x) * Cos(x) - Sin(x), 9)                              // => decimal 0.000000000
    Log(unknown)                                                    // => null double
    Log(x - 2)                                                      // => error 5
end subroutine

public subroutine test_whole_numbers_keep_their_size ()
    ulong large = 4294967295
    longptr address = 5000000001
    Abs(large) = large                                              // => true
    Max(large, 1) = large                                           // => true
    Min(large, large - 1) = large - 1                               // => true
    Mod(large, 10) = 5                                              // => true
    Mod(address, 10) = 1                                            // => true
    Abs(-address) = address                                         // => true
    Ceiling(9007199254740993)                                       // => longlong 9007199254740993
    Int(9007199254740993)                                           // => longlong 9007199254740993
end subroutine

public subroutine test_int_loses_only_the_fraction ()
    double unknown
    any held = -40000.5
    unknown = null
    Int(40000.5)                                                    // => decimal 40000
    Int(-12345678901234567890.5)                                    // => decimal -12345678901234567891
    Int(0.5)                                                        // => decimal 0
    Int(5e-1)                                                       // => double 0
    Int(-5e-1)                                                      // => double -1
    Int(200001 / 2)                                                 // => double 100000
    Int(70000)                                                      // => long 70000
    Int(held)                                                       // => decimal -40001
    Int(unknown)                                                    // => null double
end subroutine

public subroutine test_a_seed_repeats_its_numbers ()
    Randomize(7)                                                    // => integer 1
    long first = Rand(30000), second = Rand(30000)
    Randomize(null)                                                 // => null integer
    Rand(30000) = first                                             // => false
    Randomize(7)
    Rand(30000) = first and Rand(30000) = second                    // => true
end subroutine
