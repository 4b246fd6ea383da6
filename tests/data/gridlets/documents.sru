// Documents that lie in a table and are opened from its rows.
global type documents from nonvisualobject
    transaction books
    datastore store
end type

public subroutine begin ()
    books = create transaction
    @CONNECTION@
    connect using books;
    books.sqlstatus                                     // => long 0
    execute immediate "create table offers (id integer primary key, customer varchar(20), content @BLOB@)" using books;
    insert into offers (id, customer) values (1, 'Ada'), (2, 'Ben') using books;
    blob note
    int file = FileOpen("note.ole", filestream)
    FileReadEx(file, note)
    FileClose(file)
    updateblob offers set content = :note where id = 1 using books;
    commit using books;
    string mistakes
    store = create datastore
    string definition = ("update offers~nretrieve~nselect id, customer from offers order by id;~nend retrieve~n" +
                        "long id key~nstring customer~nblob paper source ~"content~"")
    store.Create(definition, mistakes)                  // => integer 1
    mistakes                                            // => ""
    store.SetTransObject(books)
    store.Retrieve()                                    // => long 2
    store.GetItemString(1, "paper")                     // => error 6
end subroutine

// Only the first row has one.
public function string open_documents ()
    store.InsertRow(0)
    string answers
    long row
    for row = 1 to 3
        answers += String(store.OleActivate(row, "paper", 0)) + " "
    end for
    return answers + String(store.OleActivate(1, "customer", 0))
end function

private subroutine read_back ()
    blob content
    selectblob content into :content from offers where customer = 'Ada' using books;
    int file = FileOpen("read.ole", filestream, filewrite, fileexclusive, filereplace)
    FileWriteEx(file, content)
    FileClose(file)
end subroutine

public function int write_and_read ()
    int answer = store.Update()
    read_back()
    return answer
end function

public function string write_with_a_new_key ()
    store.SetItem(1, "id", 7)
    int answer = store.Update()
    read_back()
    long id
    select id into :id from offers where customer = 'Ada' using books;
    return String(answer) + " " + String(id)
end function

public subroutine write_and_fail ()
    int zero
    commit using books;
    store.Update()
    zero = 1 / zero
end subroutine

public function string write_after_a_failure ()
    this.post write_and_fail()
    try
        Yield()
    catch (runtimeerror e)
    end try
    int answer = store.Update()
    read_back()
    return String(answer) + store.DBErrorMessage()
end function

public function string write_after_somebody_else ()
    blob other = Blob("other")
    updateblob offers set content = :other where customer = 'Ada' using books;
    return String(store.Update()) + " " + store.DBErrorMessage()
end function
