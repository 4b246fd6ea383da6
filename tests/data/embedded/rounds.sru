// Statements of all kinds, which leave everything as it was.
global type rounds from sql_test
    string field
    decimal amounts[]
end type

public subroutine begin ()
    start()
end subroutine

public function long one_round ()
    long id = 1
    string name = "x"
    char letters[]
    any anything
    double number
    blob bytes
    declare named cursor for select name, name, name, amount, amount from people where id >= :id;
    declare found dynamic cursor for sqlsa;
    open named;
    fetch named into :field, :letters, :anything, :amounts[1], :number;
    fetch named into :field, :letters, :anything, :amounts[1], :number;
    close named;
    select name into :name from people where name <> :name;
    select name, name into :name, :number from people where id = :id;
    selectblob name into :bytes from people where id = :id;
    updateblob people set name = :bytes where name = :letters;
    prepare sqlsa from "select name, amount from people where name <> ?" + Space(1);
    describe sqlsa into sqlda;
    sqlda.SetDynamicParm(1, name + name)
    open found using descriptor sqlda;
    fetch found using descriptor sqlda;
    name = sqlda.GetDynamicString(1) + String(sqlda.GetDynamicDecimal(2))
    rollback;
    select count(*) into :id from people;
    return id
end function
