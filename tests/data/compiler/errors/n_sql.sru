// SQL whose variables or declarations don't fit.
global type n_sql from nonvisualobject
    transaction db
    dynamicstagingarea area
    dynamicdescriptionarea described
end type

public subroutine f (readonly long fixed)
    long i, list[]
    string s
    blob b
    declare c cursor for select a from t using db;
    declare p procedure for work(:i) using db;
    declare d dynamic cursor for area;
    declare e cursor for select :list[Len(s)], :this.g() using db; //! A declaration takes variables, and calls nothing
    declare h dynamic cursor for db;                 //! An object of type dynamicstagingarea is needed here, not transaction
    delete from t where a = :list using db;          //! A database has no values of type long[]
    select a into :db from t using db;               //! A database has no values of type transaction
    select a into :fixed from t using db;            //! fixed can only be read here
    select a into :i :s from t using db;             //! A whole number is needed here, not string
    selectblob a, b into :b, :b from t using db;     //! selectblob has one variable
    open p;                                          //! p begins with execute
    execute c;                                       //! c begins with open
    open c using :i;                                 //! c is not declared as dynamic
    fetch c using descriptor described;              //! c is not declared as dynamic
    execute area using descriptor described;         //! A descriptor needs a dynamic cursor or procedure
    delete from t where current of c using db;       //! The declaration of c tells its transaction
    delete from t where current of i;                //! i is no cursor or procedure
    any copy = c                                     //! c is a cursor or procedure, and no value
end subroutine

public function long g ()
    return 1
end function
