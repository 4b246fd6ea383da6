global type task from nonvisualobject
    long cost
    task next_one
end type
