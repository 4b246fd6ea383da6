// A component. Each function gives what the variable had, and leaves the new value in it.
global type worker from nonvisualobject
    long count
    string names[]
    point place
    int table[0 to 1, 3]
    private long hidden_number
    event poked (long amount)
end type

public function int swap_int (ref int variable, int value)
    int old = variable
    variable = value
    return old
end function

public function uint swap_uint (ref uint variable, uint value)
    uint old = variable
    variable = value
    return old
end function

public function byte swap_byte (ref byte variable, byte value)
    byte old = variable
    variable = value
    return old
end function

public function long swap_long (ref long variable, long value)
    long old = variable
    variable = value
    return old
end function

public function ulong swap_ulong (ref ulong variable, ulong value)
    ulong old = variable
    variable = value
    return old
end function

public function longptr swap_longptr (ref longptr variable, longptr value)
    longptr old = variable
    variable = value
    return old
end function

public function longlong swap_longlong (ref longlong variable, longlong value)
    longlong old = variable
    variable = value
    return old
end function

public function real swap_real (ref real variable, real value)
    real old = variable
    variable = value
    return old
end function

public function double swap_double (ref double variable, double value)
    double old = variable
    variable = value
    return old
end function

public function decimal swap_decimal (ref decimal variable, decimal value)
    decimal old = variable
    variable = value
    return old
end function

public function boolean swap_boolean (ref boolean variable, boolean value)
    boolean old = variable
    variable = value
    return old
end function

public function char swap_char (ref char variable, char value)
    char old = variable
    variable = value
    return old
end function

public function string swap_string (ref string variable, string value)
    string old = variable
    variable = value
    return old
end function

public function blob swap_blob (ref blob variable, blob value)
    blob old = variable
    variable = value
    return old
end function

public function date swap_date (ref date variable, date value)
    date old = variable
    variable = value
    return old
end function

public function time swap_time (ref time variable, time value)
    time old = variable
    variable = value
    return old
end function

public function datetime swap_datetime (ref datetime variable, datetime value)
    datetime old = variable
    variable = value
    return old
end function

public function tracestatus swap_tracestatus (ref tracestatus variable, tracestatus value)
    tracestatus old = variable
    variable = value
    return old
end function

event poked
    count += amount
end event

public function long add (long a, long b)
    return a + b
end function

public function string add (string a, string b)
    return a + b
end function

public function uint total ()
    return 17
end function

public function long total (long extra)
    return 1
end function

// Item [i, j] is told as ij.
public function string tell_table (int all[2, 3])
    string told
    int i, j
    for i = 1 to 2
        for j = 1 to 3
            told += String(all[i, j]) + " "
        end for
    end for
    return told
end function

public subroutine double_all (ref long numbers[])
    long i, count_before
    count_before = UpperBound(numbers)
    for i = 1 to count_before
        numbers[i] = 2 * numbers[i]
    end for
    numbers[count_before + 1] = 0
end subroutine

public function point lose (ref point given)
    point nothing
    SetNull(nothing)
    SetNull(given)
    return nothing
end function

public function boolean is_missing (point given, string text)
    return IsNull(given) and IsNull(text)
end function

public function point mirror (point given, ref point others[])
    point turned
    turned = given
    turned.x = - given.x
    others[UpperBound(others) + 1] = given
    return turned
end function

public subroutine measure (string given, ref long length__out, ref string words__out[])
    words__out[1] = given + String(length__out)
    length__out = Len(given)
end subroutine

public subroutine divide (ref long number, long by)
    number = 1
    number = number / by
end subroutine

public function decimal fail_with_decimal ()
    long number
    divide(number, 0)
    return 1
end function

public function decimal ask_another ()
    steward host = create steward
    worker other
    factory makes
    if host.lookup(makes, "worker") <> 0 then return -1
    host.createinstance(other, "shop/worker")
    return other.fail_with_decimal()
end function

public function string fail_with_text ()
    long number
    divide(number, 0)
    return ""
end function

public function long[] fail_with_list ()
    long number, list[]
    divide(number, 0)
    return list
end function

public subroutine complain (string words)
    runtimeerror e
    e = create runtimeerror
    e.text = words
    e.number = 1234
    throw e
end subroutine

public function long take (string dish, long wanted) throws empty_shelf
    empty_shelf problem
    if wanted <= 3 then return 3 - wanted
    problem = create empty_shelf
    problem.dish = dish
    problem.left = 3
    throw problem
end function

public subroutine refuse ()
    throw create corbanopermission
end subroutine

public function any anything (any given)
    return given
end function

public function nonvisualobject own_object ()
    return this
end function

private function long secret ()
    return 1
end function

public function resultset report (long rows)
    datastore stock = create datastore
    resultset made
    long i
    stock.Create("string a~ndecimal b~nlong c~nulong d~nboolean e~ndouble f~nreal g~ndate h~ntime i~ndatetime j")
    for i = 1 to rows
        stock.ImportString("Käse €~t-1.25~t-7~t4000000000~t1~t0.1~t0.5~t2026-01-31~t10:11:12~t2026-01-31 10:11:12.5")
    end for
    stock.ImportString("~t~t~t~t~t~t~t~t~t")
    stock.GenerateResultSet_RS(made)
    return made
end function

public function string told_by (resultset given)
    datastore copy = create datastore
    if copy.CreateGTFromRS(given) <> 1 then return "nothing"
    return copy.ExportJson()
end function

public function resultsets reports ()
    resultsets all
    all = create resultsets
    all.items[1] = report(1)
    all.items[3] = report(2)
    return all
end function

public function answer reply (answer given)
    return given
end function

public function string keyword (string name)
    contextkeyword words
    string values[]
    GetContextService("Keyword", words)
    words.GetContextKeywords(name, values)
    if UpperBound(values) = 0 then return "none"
    return values[1]
end function

public subroutine stop ()
    halt
end subroutine

public function long ask (worker other)
    return other.add(1, 2)
end function

public function long ask_later (worker other)
    Sleep(0.3)
    return other.add(1, 2)
end function

public function adoresultset records (long rows)
    adoresultset made = create adoresultset
    made.SetResultSet(report(rows))
    return made
end function

public function adoresultset same_records (adoresultset given)
    return given
end function

public function family related (family given)
    return given
end function

public subroutine run_short (boolean tells) throws corbauserexception
    shortage silent = create shortage
    told_shortage loud = create told_shortage
    silent.text = "words of the component"
    silent.missing = 4
    loud.text = silent.text
    loud.missing = 5
    if tells then throw loud
    throw silent
end subroutine

public subroutine leave ()
    destroy this
end subroutine
