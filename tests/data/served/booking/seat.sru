// Works in a transaction that others end.
global type seat from nonvisualobject
    event begins ovm_component_activate
    event ends ovm_component_deactivate
end type

event begins
    @CONNECTION@
    connect;
end event

// By now this is work of its own.
event ends
    connect;
    insert into left_seats values (1);
    commit;
end event

public function string prepare ()
    execute immediate "create table booked (a integer unique deferrable initially deferred)";
    execute immediate "create table left_seats (a integer)";
    return status()
end function

// Whether it is connected already or not.
public function string connects ()
    connect;
    return ""
end function

public function string disconnects ()
    disconnect;
    return status()
end function

public function string book (long number)
    insert into booked values (:number);
    return status()
end function

public subroutine stumble ()
    int zero
    zero = 1 / zero
end subroutine

// What lies beside the sources of the class, whoever uses it.
public function string looks_for (string file)
    if FileExists(file) then return ""
    return file + " is missing"
end function

public function string refused (string way)
    case way
        when "statement"
            insert into nowhere values (1);
        when "gridlet"
            return retrieved()
        when "commit"
            commit;
        when "connect"
            transaction other = create transaction
            other.connecttext = "nowhere"
            connect using other;
            return other.messagetext
    end case
    return status()
end function

private function string retrieved ()
    string mistakes
    datastore store = create datastore
    store.Create("retrieve~nselect a from nowhere;~nend retrieve~nlong a", mistakes)
    store.SetTransObject(sqlca)
    if store.Retrieve() < 0 then return "refused"
    return mistakes
end function

private function string status ()
    if sqlca.sqlstatus = 0 then return ""
    return sqlca.messagetext
end function
