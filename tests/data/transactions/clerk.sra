global type clerk from application
end type

public function int make_pool ()
    return sqlca.SetTransPool(1, 1, @WAIT@)
end function

public function string log_in ()
    @CONNECTION@
    connect;
    return status()
end function

public function string encrypted_password ()
    return DbPassEncrypt("secret word")
end function

public function string reason ()
    return sqlca.messagetext
end function

public function string log_in_wrongly ()
    @CONNECTION@
    sqlca.logintext2 = Upper(sqlca.logintext2)
    connect;
    return status()
end function

public function string log_in_as_another ()
    @CONNECTION@
    sqlca.logintext1 = ""
    sqlca.logintext2 = ""
    sqlca.logintext3 = "admin"
    connect;
    return status()
end function

// The user, and the process that serves it.
public function string who ()
    string it
    select current_user || ' ' || pg_backend_pid() into :it;
    if sqlca.sqlstatus <> 0 then return sqlca.messagetext
    return it
end function

public function string work ()
    execute immediate "create table if not exists t (a integer)";
    commit;
    insert into t values (1);
    return status()
end function

public function long count_rows ()
    long rows
    select count(*) into :rows from t;
    return rows
end function

public function string save ()
    commit;
    return status()
end function

// What a database finds at the end of the transaction alone.
public function string work_wrongly ()
    execute immediate "create table once (a integer unique deferrable initially deferred)";
    commit;
    insert into once values (1);
    insert into once values (1);
    return status()
end function

public function string commits_by_itself ()
    sqlca.autocommit = true
    return String(sqlca.autocommit)
end function

public function string stop ()
    try
        halt
    catch (runtimeerror refused)
        return String(refused.number)
    end try
end function

public function string log_out ()
    disconnect;
    return status()
end function

public function long stumble ()
    long zero
    return 1 / zero
end function

public function long code ()
    return sqlca.dbmscode
end function

private function string status ()
    if sqlca.sqlstatus = 0 then return "ok"
    if sqlca.dbmscode = 999 then return "exhausted"
    return "failed"
end function
