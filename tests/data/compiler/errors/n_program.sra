// A field that is called like its application.
global type n_program from application
    private long n_program
end type

event open
    boolean is_here = IsValid(n_program)
    this.n_program = 5
    n_program = 5                 //! n_program is the program's variable of that name; the field is this.n_program
end event
