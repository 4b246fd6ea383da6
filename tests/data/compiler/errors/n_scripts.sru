// Scripts whose statements mean nothing.
type n_point from structure
  long x[]
end type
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
    other = self                //! In place of self write this
    i = "x"                     //! string can't be turned into long; Long(...) makes one
    i = "x" + 5                 //! Only texts are joined; String(...) makes one of integer
    i = s * 2                   //! "*" is not possible between string and integer
    s = not s                   //! "not" is not possible with string
    s = s + list                //! "+" is not possible between string and long[]
    if i then i = 1             //! A condition is true or false; this is long
    if i = null then i = 1      //! Nothing equals null; IsNull tells whether a value is
    limit = 5                   //! limit is a constant
    fixed = "x"                 //! fixed can only be read here
    other.missing = 5           //! n_scripts has no missing
    i.size = 5                  //! Only objects have members; this is long
    i = s.length                //! Only objects have members; this is string, for functions such as Len(...)
    i = list.count()            //! Only objects have members; this is long[], for functions such as UpperBound(...)
    i = Today() - Today()       //! "-" is not possible between date and date; DaysAfter(from, to) does it
    destroy i                   //! Only objects are created and destroyed; this is long
    i[1] = 5                    //! Only arrays have items; this is long
    i = table[1]                //! The array has another number of dimensions: 2
    i = list                    //! long[] can't be turned into long
    long i                      //! i is declared already
    i = n_scripts               //! n_scripts is a type, not a value
    i = f                       //! In place of f write f(...)
    i = other.f + 1             //! In place of f write f(...)
    i = g()                     //! This gives no value
    nowhere(5)                  //! There is no function nowhere
    event nowhere(5)            //! There is no event nowhere
    date d = 2026-12-24         //! long can't be turned into date; Date(year, month, day) makes one
    f("x")                      //! f takes (readonly string fixed, ref long changed), not (string)
    f(5, i)                     //! f takes (readonly string fixed, ref long changed), not (integer, long)
    s = Mid(list)               //! mid takes (string, long start, long count) or (string, long start), not (long[])
    event told(1)               //! told takes (), not (integer)
    s = String(list)            //! string makes nothing of a value of type long[]
    i = Long(iconstop)          //! long makes nothing of a value of type messageicon
    MessageBox("", this)        //! messagebox makes nothing of a value of type n_scripts
    any something
    i = something.number        //! What an any holds is known when the program runs: a variable of its class has the fields
    something.f()               //! What an any holds is known when the program runs: write .dynamic f(...)
    f("x", 5)                   //! f changes this argument: it must be a variable
    f("x", s)                   //! f changes this argument: it must be a variable of type long
    told()                      //! told is an event: write event told(...)
    other = create long         //! Only objects are created and destroyed; this is long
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
    inet service
    service.interface = 5       //! interface is not accessible from here
    return 5                    //! This script returns nothing
end subroutine

public function n_point h (readonly n_point fixed)
    long pair[2] = {1, 2, 3}    //! The array has room for 2 items
    fixed.x[1] = 1              //! fixed can only be read here
    h(fixed).x[1] = 1           //! Only variables can be changed
    number = this.number()      //! number is a field, and takes no parentheses
    if this = null then halt    //! Nothing equals null; IsValid tells whether there is an object
    parent.event super::told()  //! An ancestor's routine is called on the own object, not by name, and its event at once
    case number
        when "a"                //! "=" is not possible between long and string
    end case
    return fixed
end function
