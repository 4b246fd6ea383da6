global type worker from nonvisualobject
end type

public subroutine work ()
    sqlca.connecttext = "marks.db"
    connect;
    insert into marks values (1, null);
end subroutine
