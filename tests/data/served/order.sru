// A class that other programs call.
global type order from nonvisualobject
    string customer = "nobody"
    long amounts[]
    long table[2, 3] = {1, 2, 3, 4, 5, 6}
    order next
    any note
    decimal{2} total = 12.5
    date day = Date("2026-12-28")
    alignment side = alignment.center
    privatewrite long number = 7
    private long secret = 42
    private transaction sales
    constant long most = 99
    event changed (long how)
end type

// How many there are with this one, which nobody commits.
public function long sell ()
    long count
    sales = create transaction
    sales.connecttext = "sales.db"
    connect using sales;
    execute immediate "create table if not exists sales (id integer)" using sales;
    commit using sales;
    insert into sales values (1) using sales;
    select count(*) into :count from sales using sales;
    return count
end function

public function byte echo_byte (byte value)
    return value
end function
public function boolean echo_boolean (boolean value)
    return value
end function
public function int echo_int (int value)
    return value
end function
public function uint echo_uint (uint value)
    return value
end function
public function long echo_long (long value)
    return value
end function
public function ulong echo_ulong (ulong value)
    return value
end function
public function longlong echo_longlong (longlong value)
    return value
end function
public function real echo_real (real value)
    return value
end function
public function double echo_double (double value)
    return value
end function
public function decimal echo_decimal (decimal value)
    return value
end function
public function char echo_char (char value)
    return value
end function
public function string echo_string (string value)
    return value
end function
public function date echo_date (date value)
    return value
end function
public function time echo_time (time value)
    return value
end function
public function datetime echo_datetime (datetime value)
    return value
end function
public function blob echo_blob (blob value)
    return value
end function
public function any echo_any (any value)
    return value
end function
public function long[] echo_longs (long value[])
    return value
end function
public function decimal[] echo_decimals (decimal value[])
    return value
end function
public function string[] echo_strings (string value[])
    return value
end function
public function order echo_object (order value)
    return value
end function

public function string version ()
    return "@VERSION@"
end function

public function string host ()
    contextinformation host
    string name
    GetContextService("contextinformation", host)
    host.getshortname(name)
    return name
end function

public function long add (long one, long other)
    return one + other
end function

// Both come back.
public function long split (string whole, ref string left, ref long length)
    left = Left(whole, 1)
    length = Len(whole)
    return length + 1
end function

public function string price (long number)
    return "long"
end function
public function string price (string name)
    return "string"
end function
public function string price (string name, long number)
    return "both"
end function
private function string price (string name, string other)
    return "private"
end function

private function long hidden ()
    return secret
end function

public function long fail (long divisor)
    return 10 / divisor
end function

public function long nothing ()
    long empty
    SetNull(empty)
    return empty
end function

// Runs when this call is over.
public subroutine rename_later (string name)
    this.post rename(name)
end subroutine
private subroutine rename (string name)
    customer = name
end subroutine

public subroutine stop ()
    halt
end subroutine

public subroutine wait (long milliseconds)
    Sleep(milliseconds / 1000)
end subroutine

public subroutine count (long up)
    number += up
end subroutine

public subroutine count_for (order other)
    other.count(1)
end subroutine

public function string which (long value)
    return "long"
end function
public function string which (string value)
    return "string"
end function
public function string which (decimal value)
    return "decimal"
end function
public function string which (date value)
    return "date"
end function
public function string which (order value)
    return "order"
end function

public function long sum (long all[3])
    return all[1] + all[2] + all[3]
end function

public function long empty (ref long one, ref string other)
    SetNull(one)
    other = "changed"
    return 1
end function

public subroutine forget (ref long one)
    SetNull(one)
end subroutine

// A text that ends with this code point.
public function string odd (long number)
    return "odd " + Char(number)
end function
public subroutine fail_oddly (long number)
    runtimeerror failure
    failure = create runtimeerror
    failure.text = odd(number)
    throw failure
end subroutine

public function order make (string name)
    order made
    made = create order
    made.customer = name
    return made
end function

// The caller's object answers while he waits.
public function string ask (any other)
    oleobject caller
    caller = other
    return caller.customer
end function

public function date no_day ()
    date day = null
    return day
end function

public function date[] some_days ()
    return {Date(2026, 12, 28), null}
end function
