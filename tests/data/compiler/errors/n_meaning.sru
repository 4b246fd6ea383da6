// Sources of good form that mean nothing.
global type n_meaning from nonvisualobject
  long number
  nothing unknown               //! There is no type nothing
  long number                   //! number is declared already
  constant long limit = 3
  constant long later           //! The constant later needs a value
  int small = 70000             //! 70000 does not fit into integer
  long computed = number        //! The value of computed must be known now: a literal, or a constant
  private string secret
  long pair[2] = {1, 2, 3}      //! The array has room for 2 items
  bool flag                     //! In place of bool write boolean
  blob{4} many[]                //! Only a single variable or field can be a blob of a fixed length, which is not 0
  event e_here ovm_unknown      //! There is no system event ovm_unknown
end type

public subroutine constructor () //! constructor is an event: write event constructor
end subroutine

global long counter             //! Others would not find counter: what is global has its file's name, or stands in the application's entry

type n_child from n_meaning
  string number                 //! An ancestor has number with another type
end type

public function long f (ring a) //! There is no type ring
    return 1
end function
public function long f2 () throws long  //! Only objects can be thrown, no long
    return 1
end function
event e_nowhere                 //! n_child, the type above, has no event e_nowhere; the script of a new one has parentheses
end event

type n_ring from n_ring         //! n_ring descends from itself, or lies within itself
end type
type n_hen from n_egg           //! n_hen descends from itself, or lies within itself
end type
type n_egg from n_hen           //! n_egg descends from itself, or lies within itself
end type
type n_node from structure
  n_node others[]
  n_node following              //! With following a n_node would contain itself without end; an array that grows may do so
end type

// The runtime follows the address that a host has put there.
type n_service from contextkeyword
  private longptr interface = 5 //! An ancestor has interface with another type
end type

type n_lists from nonvisualobject
  any anything = 1              //! anything is an any, which gets its value in a script
  event type long[] listed ()
end type
public function long[] all ()
end function
public subroutine take (long pair[2])
end subroutine

type n_other_lists from n_lists
end type
public function long all ()     //! An ancestor has all with another result or other ways of passing
end function
public subroutine take (long pair[]) //! An ancestor has take with another result or other ways of passing
end subroutine
event type long listed ()       //! The event listed gives long[]
end event

type n_again from n_meaning
  string secret                 //! An ancestor has a private secret already
  long pair[3]                  //! An ancestor has pair with another type
  constant long limit = 4       //! limit is declared already
  decimal huge = 1e300          //! 1e+300 does not fit into decimal
  longlong wide = 1e30          //! 1e+30 does not fit into longlong
end type
