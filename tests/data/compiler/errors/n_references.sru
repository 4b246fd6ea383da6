global type n_references from nonvisualobject
end type

public subroutine fill (ref any held, ref long number, ref nonvisualobject objects[])
    n_references mine[]
    any many[]
    fill(number, number, objects)   //! fill changes this argument: it must be a variable of type any
    fill(many, number, objects)     //! fill changes this argument: it must be a variable of type any
    fill(held, held, objects)       //! fill changes this argument: it must be a variable of type long
    fill(held, number, mine)        //! fill changes this argument: it must be a variable of type nonvisualobject[]
    fill(many[1], number, objects)
    SetNull(number)
end subroutine
