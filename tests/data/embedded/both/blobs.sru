global type blobs from sql_test
end type

private subroutine start_pictures ()
    start("create table pictures (name text, picture " + either("blob", "bytea") + ")")
    must("insert into pictures (name) values ('one'), ('it''s')")
end subroutine

private function blob every_byte ()
    byte bytes[]
    long i
    for i = 1 to 256
        bytes[i] = i - 1
    end for
    return Blob(bytes)
end function

public subroutine test_there_and_back ()
    blob picture = every_byte(), back, empty
    string name = "it's", hostile = "x' or 'a' = 'a"
    int indicator = 5
    start_pictures()
    updateblob pictures set picture=:picture where name = :name and name <> :hostile;
    status() + String(sqlca.rowcount)                // => ok1
    db.previewed                                     // => UPDATEBLOB pictures set picture = ? where name = 'it''s' and name <> 'x'' or ''a'' = ''a'
    updateblob pictures set picture = :empty where name = :hostile;
    status() + String(sqlca.rowcount)                // => ok0
    selectblob picture into :back :indicator from pictures where name = :name;
    back = picture and indicator = 0                 // => true
    db.previewed                                     // => SELECTBLOB picture                    from pictures where name = 'it''s'
    selectblob substr (picture, 66, 2) into :back from pictures where name = :name;
    back                                             // => blob AB
    Left(db.previewed, 35)                           // => "SELECTBLOB substr (picture, 66, 2) "
    selectblob picture into :back from pictures where name = :hostile;
    status()                                         // => not found
    selectblob picture into :back :indicator from pictures where name = 'one';
    IsNull(back) and indicator = -1                  // => true
    updateblob pictures set picture = :empty;
    db.previewed                                     // => "UPDATEBLOB pictures set picture = ? "
    selectblob picture into :back from pictures where name = 'one';
    Len(back)                                        // => 0
end subroutine

public subroutine test_refused ()
    blob picture
    string text
    start_pictures()
    selectblob picture into :text from pictures;
    status() + String(db.error_code)                 // => Database statement must refer to blob variable-2
    updateblob pictures set picture = :text;
    status()                                         // => Database statement must refer to blob variable
    db.at_preview = "stop"
    updateblob pictures set picture = :picture;
    sqlca.dbmscode                                   // => -2
    picture = null
    updateblob pictures set picture = :picture;
    status()                                         // => Blob variable for UPDATEBLOB cannot be empty
    listed("select count(picture) from pictures")    // => 0
end subroutine
