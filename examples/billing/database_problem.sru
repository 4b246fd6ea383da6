global type database_problem from nonvisualobject
    string text
end type
