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
  event e_here ovm_unknown      //! There is no system event ovm_unknown
end type

type n_child from n_meaning
  string number                 //! An ancestor has number with another type
end type

public function long f (ring a) //! There is no type ring
    return 1
end function
public function long f2 () throws long  //! Only objects can be thrown, no long
    return 1
end function
event e_nowhere                 //! n_child has no event e_nowhere
end event

// The runtime follows the address that a host has put there.
type n_service from contextkeyword
  private longptr interface = 5 //! An ancestor has interface with another type
end type

type n_ring from n_ring         //! The ancestor n_ring is no known type
end type
