global type task from nonvisualobject
    string name
    int days
    date starts, ends, must_end
    task before[], after[]
end type
