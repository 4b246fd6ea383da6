global type large_blob from sql_test
end type

public function string there_and_back ()
    blob picture = Blob(Fill("A text of odd length.", 25000000), encodingutf16le), back
    start("create table pictures (picture " + either("blob", "bytea") + ")")
    insert into pictures values (null);
    updateblob pictures set picture = :picture;
    selectblob picture into :back from pictures;
    string result = status() + " " + String(Len(back)) + " " + String(back = picture)
    rollback;
    return result
end function
