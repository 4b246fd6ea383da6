// Works in a transaction that others end.
global type seat from nonvisualobject
end type

event constructor
    @CONNECTION@
    connect;
end event

public function string prepare ()
    execute immediate "create table booked (a integer unique deferrable initially deferred)";
    return status()
end function

public function string book (long number)
    insert into booked values (:number);
    return status()
end function

private function string status ()
    if sqlca.sqlstatus = 0 then return ""
    return sqlca.messagetext
end function
