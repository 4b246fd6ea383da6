global type orders from nonvisualobject
    long calls
    connection left_by
    slip first
    orders first_customer
    transaction own_books
    boolean fails_at_its_end
end type

event destructor
    if fails_at_its_end then wait_for(first_customer)
end event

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
    commit using shop_books;  // two that had read first would wait for each other
    insert into books values (1) using shop_books;
    select count(*) into :rows from books using shop_books;
    return rows
end function

// The client has gone before the second one.
public subroutine book_slowly ()
    book()
    while not FileExists("ended")
        Yield()
    end while
    book_another()
end subroutine

public subroutine book_another ()
    insert into books values (2) using shop_books;
end subroutine

public subroutine commit_books ()
    commit using shop_books;
end subroutine

public subroutine tear_up ()
    delete from books using shop_books;
end subroutine

// One more, which nobody commits, for a customer who is looked for when somebody does.
public function string sell (long customer)
    shop_lingers = true
    open_sales()
    insert into sales values (:customer) using shop_books;
    return "sold " + String(shop_books.sqlstatus)
end function

// The first part has done all of its work when the second one fails.
public function blob sell_in_parts ()
    open_sales()
    insert into sales values (1) using shop_books;
    if count() > 1 then wait_for(first_customer)
    return Blob("part")
end function

// By calls that it posts, which belong to it.
public function string sell_later (string customer)
    orders other = create orders
    other.post sell(1)
    case customer
        when "twice"
            this.post sell_later("")
        when "fails"
            wait_for(first_customer)
        when "fails later"
            this.post wait_for(first_customer)
        when "fails at its end"
            fails_at_its_end = true
    end case
    return "later"
end function

public function string sold ()
    long rows
    open_sales()
    select count(*) into :rows from sales using shop_books;
    return String(rows)
end function

private subroutine open_sales ()
    if IsValid(shop_books) then return
    shop_books = create transaction
    shop_books.connecttext = "sales.db"
    connect using shop_books;
    execute immediate "create table if not exists customers (id integer primary key)" using shop_books;
    execute immediate "create table if not exists sales (customer integer references customers deferrable initially deferred)" using shop_books;
    execute immediate "insert or ignore into customers values (1)" using shop_books;
end subroutine

private function string told (any all[])
    string made
    int i
    for i = 1 to UpperBound(all)
        if IsNull(all[i]) then made += "- " else made += String(all[i]) + " "
    end for
    return made
end function

public function string kinds (int i, uint u, long l, byte b, longlong g, boolean f, real r, double d, string s)
    return told({i, u, l, b, g, f, r, d, s})
end function

public function string other_kinds (char c, decimal m, ulong w, date t, time k, datetime z, any a)
    return told({c, m, w, t, k, z, a})
end function

public function string lists (int i[], char c[], boolean f[], date t[])
    any all[]
    int k
    for k = 1 to UpperBound(i)
        all[4 * k - 3] = i[k]
        all[4 * k - 2] = c[k]
        all[4 * k - 1] = f[k]
        all[4 * k] = t[k]
    end for
    return told(all)
end function

// No text is one of these.
public function string things (slip one, orders other, connectprivilege which, slip slips[], orders all[], connectprivilege items[])
    return told({IsNull(one), IsValid(other), IsNull(which), UpperBound(slips), UpperBound(all), UpperBound(items)})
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
