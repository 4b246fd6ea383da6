global type orders from nonvisualobject
    long calls
    connection left_by
    slip first
end type

public function long count ()
    calls++
    return calls
end function

public function string user ()
    return shop_user
end function

public function string password ()
    return shop_password
end function

public function string page (string title, long amounts[], date day)
    long sum
    int i
    for i = 1 to UpperBound(amounts)
        sum += amounts[i]
    end for
    return title + " " + String(sum) + " " + String(day)
end function

public function blob picture ()
    if count() > 3 then return Blob("")
    return Blob("part" + String(calls))
end function

public function blob endless ()
    return Blob("part")
end function

// 200 MB.
public function blob large ()
    if count() > 200 then return Blob("")
    return Blob(Fill("x", 524288))
end function

public function string novel ()
    return Fill("x", 500000)
end function

public function datastore sheet ()
    return create datastore
end function

public function long number ()
    return 1
end function

public function string dial (dialer with)
    return with.drivernameget()
end function

public function blob last_words ()
    destroy this
    return Blob("gone")
end function

// How many rows there are now, with one that nobody commits.
public function long book ()
    long rows
    shop_books = create transaction
    shop_books.connecttext = "books.db"
    connect using shop_books;
    execute immediate "create table if not exists books (id integer)" using shop_books;
    insert into books values (1) using shop_books;
    select count(*) into :rows from books using shop_books;
    return rows
end function

private function long secret ()
    return 42
end function

public subroutine wait_for (orders other)
    other.count()
end subroutine

// It is called when the connection ends.
public subroutine keep (orders partner)
    shop_partner = partner
end subroutine

// Leaves while the server waits for the answer.
public subroutine leave_in_call ()
    left_by.disconnectserver()
    calls = 100
end subroutine

public subroutine call_back (orders partner)
    partner.leave_in_call()
end subroutine

// Through a third session.
public subroutine post_by_other (orders partner)
    orders third
    SharedObjectRegister("orders", "third")
    SharedObjectGet("third", third)
    third.post_count(partner)
    SharedObjectUnregister("third")
end subroutine

public subroutine post_count (orders partner)
    partner.post count()
end subroutine
