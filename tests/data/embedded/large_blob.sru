global type large_blob from sql_test
end type

public function string there_and_back ()
    blob picture = Blob("A text of odd length"), back
    picture = BlobMid(picture, 2)
    while Len(picture) < 50000000
        picture += BlobMid(picture, 1, 50000000 - Len(picture))
    end while
    start("create table pictures (picture " + either("blob", "bytea") + ")")
    insert into pictures values (null);
    updateblob pictures set picture = :picture;
    selectblob picture into :back from pictures;
    string result = status() + " " + String(Len(back)) + " " + String(back = picture)
    rollback;
    return result
end function
