global type stillborn from nonvisualobject
end type

event constructor
    int zero
    insert into marks values (1);
    zero = 1 / zero
end event
