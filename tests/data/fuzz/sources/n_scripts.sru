// Scripts whose statements mean nothing.
global type n_scripts from nonvisualobject
  long number
  constant long limit = 3
  event told ()
end type

public function long f (readonly string fixed, ref long changed)
    long i, list[], table[2, 2]
    n_scripts other
    string s
    i = nobody                  //! There is nothing called nobody
    i = "x"                     //! string can't be turned into long
    i = "x" + 5                 //! Only texts are joined; String(...) makes one of integer
    i = s * 2                   //! "*" is not possible between string and integer
    s = not s                   //! "not" is not possible with string
    if i then i = 1             //! A condition is true or false; this is long
    if i = null then i = 1      //! Nothing equals null; IsNull tells whether a value is
    limit = 5                   //! limit is a constant
    fixed = "x"                 //! fixed can only be read here
    other.missing = 5           //! n_scripts has no missing
    i.size = 5                  //! Only objects have members; this is long
    i[1] = 5                    //! Only arrays have items; this is long
    i = table[1]                //! The array has 2 dimensions
    i = list                    //! long[] can't be turned into long
    long i                      //! i is declared already
    i = n_scripts               //! n_scripts is a type, not a value
    i = g()                     //! This gives no value
    nowhere(5)                  //! There is no function nowhere
    f("x")                      //! f takes another number of arguments
    f(5, i)                     //! f does not take arguments of these types: integer, long
    f("x", 5)                   //! f changes this argument: it must be a variable
    f("x", s)                   //! f changes this argument: it must be a variable of type long
    told()                      //! told is an event: write event told(...)
    other = create long         //! Only objects have members; this is long
    throw "x"                   //! Only objects can be thrown; this is string
    exit                        //! exit belongs into a loop
    for s = 1 to 5              //! A loop counts with a numeric variable
    end for
    for i = 1 to 5 step 0       //! With this step the loop never ends
    end for
    try
        i = 1
    finally
        return 1                //! A finally block can't be left with return
    end try
    connect;                    //! There is no global variable sqlca; tell an object with using
    fetch c into :i;            //! c is no cursor or procedure
    byte b = 300                //! 300 does not fit into byte
    if i > 0 then return 1
end function                    //! This function must return long

public subroutine g ()
    return 5                    //! This script returns nothing
end subroutine
