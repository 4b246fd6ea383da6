// Calls of a component that another program might as well serve.
global type calls from nonvisualobject
    connection link
    worker far
    careful_worker careful
end type

public subroutine test_start ()
    link = create connection
    link.drivernameset("AppServer")
    link.locationnameset("@LOCATION@")
    link.applicationnameset("shop")
    link.useridset("ada")
    link.connecttoserver() // => 57
    link.passwordset("secret")
    link.connecttoserver() // => 0
    link.createinstance(far) // => 0
    ClassName(far) // => worker
end subroutine

// Calls whose messages somebody changes on their way.
public subroutine damaged_structures ()
    point given, others[]
    given.steps = {1, 2}
    others[1] = given
    far.mirror(given, others)
end subroutine

public subroutine damaged_results ()
    datastore copy = create datastore
    resultsets all
    all = far.reports()
    far.told_by(all.items[1])
    copy.CreateGTFromRS(all.items[3])
end subroutine

public function string rows_of_result ()
    datastore copy = create datastore
    copy.CreateGTFromRS(far.report(1))
    return String(copy.RowCount()) + " " + String(copy.GetItemNumber(1, "d"))
end function

public subroutine damaged_unions ()
    answer given
    given._d(2)
    given.setvalue("words")
    far.reply(given)
end subroutine

public subroutine damaged_nulls ()
    string old = "old"
    date day
    if not IsValid(careful) then link.createinstance(careful, "shop/worker")
    careful.swap_string(old, "new")
    careful.swap_date(day, Today())
end subroutine

public subroutine damaged_exceptions ()
    far.take("tea", 4)
end subroutine

public subroutine damaged_errors ()
    far.complain("one; two")
end subroutine

public subroutine test_int ()
    int first = -32768, second = 7
    int variable = first
    far.swap_int(variable, second) = first and variable = second // => true
    second = null
    far.swap_int(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_uint ()
    uint first = 65535, second = 7
    uint variable = first
    far.swap_uint(variable, second) = first and variable = second // => true
    second = null
    far.swap_uint(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_byte ()
    byte first = 255, second = 7
    byte variable = first
    far.swap_byte(variable, second) = first and variable = second // => true
    second = null
    far.swap_byte(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_long ()
    long first = -2147483647, second = 7
    long variable = first
    far.swap_long(variable, second) = first and variable = second // => true
    second = null
    far.swap_long(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_ulong ()
    ulong first = 4294967295, second = 7
    ulong variable = first
    far.swap_ulong(variable, second) = first and variable = second // => true
    second = null
    far.swap_ulong(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_longptr ()
    longptr first = 4294967295, second = 7
    longptr variable = first
    far.swap_longptr(variable, second) = first and variable = second // => true
    second = null
    far.swap_longptr(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_longlong ()
    longlong first = 9223372036854775807, second = -9007199254740993
    longlong variable = first
    far.swap_longlong(variable, second) = first and variable = second // => true
    second = null
    far.swap_longlong(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_real ()
    real first = 1.5, second = -0.25
    real variable = first
    far.swap_real(variable, second) = first and variable = second // => true
    second = null
    far.swap_real(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_double ()
    double first = 1e300, second = 0.1
    double variable = first
    far.swap_double(variable, second) = first and variable = second // => true
    second = null
    far.swap_double(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_decimal ()
    decimal first = 12345678901234567890.125, second = -0.001
    decimal variable = first
    far.swap_decimal(variable, second) = first and variable = second // => true
    second = null
    far.swap_decimal(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_boolean ()
    boolean first = true, second = false
    boolean variable = first
    far.swap_boolean(variable, second) = first and variable = second // => true
    second = null
    far.swap_boolean(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_char ()
    char first = 'z', second = 'A'
    char variable = first
    far.swap_char(variable, second) = first and variable = second // => true
    second = null
    far.swap_char(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_string ()
    string first = "Grüße, 5 €", second = ""
    string variable = first
    far.swap_string(variable, second) = first and variable = second // => true
    second = null
    far.swap_string(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_blob ()
    blob first = Blob("old"), second = Blob("newer")
    blob variable = first
    far.swap_blob(variable, second) = first and variable = second // => true
    second = null
    far.swap_blob(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_date ()
    date first = Date("9999-12-31"), second = Date("1600-02-29")
    date variable = first
    far.swap_date(variable, second) = first and variable = second // => true
    second = null
    far.swap_date(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_time ()
    time first = Time("23:59:59.999999"), second = Time("00:00:00")
    time variable = first
    far.swap_time(variable, second) = first and variable = second // => true
    second = null
    far.swap_time(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_datetime ()
    datetime first = DateTime(Date("2026-12-24"), Time("18:30:00.25")), second = DateTime(Date("1858-11-16"), Time("01:02:03"))
    datetime variable = first
    far.swap_datetime(variable, second) = first and variable = second // => true
    second = null
    far.swap_datetime(variable, second)
    IsNull(variable) // => true
end subroutine

public subroutine test_tracestatus ()
    tracestatus first = sharedobjectexists, second = tracesuccess
    tracestatus variable = first
    far.swap_tracestatus(variable, second) = first and variable = second // => true
end subroutine

public subroutine test_overloads ()
    far.add(2, 3) // => long 5
    far.add("a", "b") // => ab
    far.total() // => unsignedinteger 17
    far.total(5) // => long 1
end subroutine

public subroutine test_arrays ()
    int table[2, 3]
    long numbers[] = {1, 2}
    int i, j
    for i = 1 to 2
        for j = 1 to 3
            table[i, j] = 10 * i + j
        end for
    end for
    far.tell_table(table) // => "11 12 13 21 22 23 "
    far.double_all(numbers)
    UpperBound(numbers) // => 3
    numbers[2] // => 4
    far.double_all(numbers)
    numbers[1] // => 4
end subroutine

public subroutine test_structures ()
    point given, turned, others[]
    given.x = 5
    given.y = 0.5
    given.label = "here"
    given.steps = {1, 2, 3}
    given.days[2] = Date("2026-12-24")
    turned = far.mirror(given, others)
    turned.x // => -5
    turned.label // => here
    turned.steps[3] // => 3
    others[1].x // => 5
    others[1].days[2] = given.days[2] // => true
end subroutine

public subroutine test_out_arguments ()
    long length = 99
    string words[] = {"a", "b", "c"}
    far.measure("four", length, words)
    length // => 4
    UpperBound(words) // => 1
    words[1] // => four0
end subroutine

public subroutine test_attributes ()
    point where
    far.count = 5
    far.event poked(2)
    far.count // => 7
    far.names = {"a", "b"}
    far.names[2] // => b
    where.x = 3
    far.place = where
    where = far.place
    where.x // => 3
    far.table[1, 3] = 8
    far.table[1, 3] // => 8
    far.table[0, 1] // => 0
end subroutine

public subroutine test_errors ()
    long number = 8
    string told
    try
        far.divide(number, 0)
    catch (dividebyzeroerror e)
        told = e.routinename + " " + e.objectname + " " + String(e.number)
    end try
    told // => divide worker 1
    number // => 8
    try
        far.complain("one; two; three")
    catch (runtimeerror f)
        told = f.text + String(f.number)
    end try
    told // => "one; two; three1234"
end subroutine

public subroutine test_exceptions ()
    string told
    try
        far.take("tea", 4)
    catch (empty_shelf e)
        told = e.dish + String(e.left)
    end try
    told // => tea3
    far.take("tea", 1) // => 2
    try
        far.refuse()
    catch (corbanopermission f)
        told = f.text
    end try
    told // => "CORBA System Exception: CORBA_NO_PERMISSION"
end subroutine

public subroutine test_what_does_not_travel ()
    nonvisualobject unknown = far
    longptr address = 4294967296
    far.anything(5) // fails 35
    far.own_object() // fails 50
    far.swap_longptr(address, 1) // fails 35
    unknown.dynamic add(1, 2) // fails 65
end subroutine

public subroutine test_each_has_its_session ()
    worker other
    far.count = 1
    link.createinstance(other, "worker") // => 0
    other.count // => 0
    destroy other
    IsValid(other) // => false
    link.createinstance(other, "missing") // => 50
    link.createinstance(other, "clumsy") // => 50
    Pos(link.drivererrorstrget(), "No shelf is free") > 0 // => true
    link.createinstance(other, "empty_shelf") // => 50
end subroutine

public subroutine test_results ()
    datastore copy = create datastore
    resultset found, none
    resultsets all
    found = far.report(2)
    copy.CreateGTFromRS(found) // => 1
    copy.RowCount() // => 3
    copy.GetItemString(1, "a") // => "Käse €"
    copy.GetItemDecimal(2, "b") // => decimal -1.25
    copy.GetItemNumber(1, "d") = 4000000000 // => true
    copy.GetItemDateTime(1, "j") = DateTime(Date("2026-01-31"), Time("10:11:12.5")) // => true
    IsNull(copy.GetItemNumber(3, "c")) and IsNull(copy.GetItemDate(3, "h")) // => true
    far.told_by(found) = copy.ExportJson() // => true
    far.told_by(none) // => nothing
    all = far.reports()
    UpperBound(all.items) // => 3
    copy.CreateGTFromRS(all.items[3]) // => 1
    copy.RowCount() // => 3
end subroutine

public subroutine test_unions ()
    answer given, back
    given._d(1)
    given.setvalue(-5)
    back = far.reply(given)
    back.getvalue() // => long -5
    given._d(2)
    given.setvalue("words")
    back = far.reply(given)
    back.getvalue() // => string words
    given._d(9)
    back = far.reply(given)
    back._d() // => 9
    back.getvalue() // => long 0
end subroutine

public subroutine test_nulls_travel_where_both_agree ()
    careful_worker careful
    string old = "old", nothing = null
    date day = null
    point given, others[]
    long numbers[] = {4}
    link.createinstance(careful, "shop/worker") // => 0
    careful.swap_string(old, nothing) // => old
    IsNull(old) // => true
    IsNull(careful.swap_string(old, "new")) // => true
    old // => new
    IsNull(careful.swap_date(day, Date("2026-12-24"))) // => true
    day = Date("2026-12-24") // => true
    given.x = 5
    given.label = null
    given = careful.mirror(given, others)
    IsNull(given.label) and IsNull(others[1].label) // => true
    given.x // => -5
    careful.double_all(numbers)
    numbers[1] // => 8
end subroutine

public subroutine test_structures_may_be_null ()
    point given
    string nothing = null
    given.x = 5
    IsNull(far.lose(given)) // => true
    IsNull(given) // => true
    far.is_missing(given, nothing) // => true
    far.is_missing(given, "") // => false
end subroutine

public subroutine test_references ()
    careful_worker careful, same
    link.createinstance(careful, "shop/worker") // => 0
    careful.isa("shop/worker") // => true
    careful.isa("idl:shop/worker:1.0") // => true
    careful.isa("shop/other") // => false
    careful.narrow(same, "shop/other") // => 1
    careful.narrow(same, "shop/worker") // => 0
    same.isa("shop/worker") // => true
end subroutine

public subroutine test_scripts_know_their_host ()
    far.keyword("colour") // => green
    far.keyword("com.dunmere.mirrel.component.name") // => "shop/worker"
    far.keyword("com.dunmere.mirrel.component.ov.class") // => worker
    far.keyword("com.dunmere.mirrel.component.ov.appname") // => shop
    far.keyword("com.dunmere.mirrel.component.user") // => ada
    far.keyword("none") // => none
    Len(far.keyword("PATH")) > 4 // => true
    far.stop() // fails 105
    far.add(1, 1) // => 2
end subroutine

public subroutine test_instances_serve_again ()
    apprentice first, second
    link.createinstance(first) // => 0
    first.customers // => 1
    first.point.x // => 0
    first.stock.name // => ""
    destroy first
    link.createinstance(first) // => 0
    first.customers // => 2
    link.createinstance(second) // => 0
    second.customers // => 1
    destroy first
    link.createinstance(first) // => 50
    link.createinstance(first) // => 0
    first.customers // => 1
end subroutine

public subroutine test_who_has_left_is_not_there ()
    worker other
    string told
    link.createinstance(other) // => 0
    other.leave()
    try
        other.add(1, 1)
    catch (corbaobjectnotexist e)
        told = e.text
    end try
    told // => "CORBA System Exception: CORBA_OBJECT_NOT_EXIST"
    IsValid(other) // => false
    link.createinstance(other) // => 0
    other.leave()
    destroy other
    IsValid(other) // => false
end subroutine

public subroutine test_components_call_each_other ()
    worker other
    link.createinstance(other) // => 0
    far.ask(other) // => 3
    other.ask(far) // => 3
    // It would wait for itself.
    far.ask_another() // => decimal 7
    far.ask(far) // fails 94
    far.ask(other) // => 3
    // Two that call each other at the same time would, too.
    far.post ask_later(other)
    try
        other.ask_later(far)
    catch (corbabadinvorder e)
    end try
    far.ask(other) // => 3
end subroutine

public subroutine test_the_connection_decides ()
    patient calm = create patient
    worker own
    calm.drivernameset("AppServer")
    calm.locationnameset("@LOCATION@")
    calm.applicationnameset("shop")
    calm.useridset("bert")
    calm.connecttoserver() // => 0
    calm.createinstance(own) // => 0
    calm.answer = 42
    own.take("tea", 4) // => 42
    own.take("tea", 1) // => 2
    calm.heard // => "93 "
    // The function says what becomes of the value.
    calm.answer = 0
    own.fail_with_decimal() // => decimal 0
    own.fail_with_text() // fails 19
    calm.answer = "words"
    own.fail_with_text() // => string words
    own.take("tea", 4) // fails 19
    own.fail_with_list() // fails 19
    calm.answer = link
    own.fail_with_text() // fails 19
    calm.answer = null
    IsNull(own.fail_with_text()) // => true
    calm.chosen = exceptionfail
    own.fail_with_text() // fails 1
    calm.createinstance(own, "missing") // => 50
    calm.disconnectserver() // => 0
    calm.useridset("thief")
    calm.connecttoserver() // => 57
end subroutine

public subroutine test_traces ()
    connection told = create connection
    worker own
    string lines, wanted[] = {"ConnectToServer", "worker.add__LLL", "Write long 5", "Read long 7"}
    blob bytes
    int file, i
    told.drivernameset("AppServer")
    told.locationnameset("@LOCATION@")
    told.applicationnameset("shop")
    told.useridset("bert")
    told.traceset("Level=1, DumpArgs=1, Log=calls.txt")
    told.connecttoserver() // => 0
    told.createinstance(own)
    own.add(5, 2) // => 7
    told.traceset("")
    file = FileOpen("calls.txt", filestream, fileread)
    FileReadEx(file, bytes)
    FileClose(file)
    lines = String(bytes, encodingutf16le)
    for i = 1 to UpperBound(wanted)
        Pos(lines, wanted[i]) > 0 // => true
    end for
end subroutine

public subroutine test_result_sets_of_components ()
    adoresultset found
    oleobject records, again
    found = far.records(2)
    found.GetRecordSet(records) // => 1
    records.RecordCount // => 3
    found = far.same_records(found)
    found.GetRecordSet(again) // => 1
    again.RecordCount // => 3
end subroutine

public subroutine test_look_up ()
    factory makes
    corbaobject made
    careful_worker none
    link.lookup(makes, "worker") // => 0
    made = makes.make()
    made.isa("shop/worker") // => true
    link.lookup(none, "worker") // => 50
    link.lookup(makes, "missing") // => 50
    link.lookup(none, "worker", "SessionManager.Factory") // => 0
end subroutine

public subroutine test_texts_of_exceptions ()
    string told
    try
        far.run_short(false)
    catch (shortage e)
        told = e.text + String(e.missing)
    end try
    told // => "own words4"
    try
        far.run_short(true)
    catch (told_shortage f)
        told = f.text + String(f.missing)
    end try
    told // => "words of the component5"
end subroutine

public subroutine test_posted_calls ()
    long tries
    far.count = 0
    far.event post poked(3)
    while far.count = 0 and tries < 10000
        tries++
    end while
    far.count // => 3
end subroutine

public subroutine test_connections ()
    connection stranger
    worker none
    stranger = create connection
    stranger.drivernameset("Mirrel_DOV")
    stranger.connecttoserver() // => 92
    stranger.drivernameset("appserver")
    stranger.connecttoserver() // => 92
    stranger.useridset("ada")
    stranger.connecttoserver() // => 92
    stranger.locationnameset("iiop://0:0/missing")
    stranger.connecttoserver() // => 57
    stranger.createinstance(none) // => 57
    stranger.locationnameset("@LOCATION@")
    stranger.useridset("thief")
    stranger.connecttoserver() // => 57
    Right(stranger.drivererrorstrget(), 19) // => "CORBA_NO_PERMISSION"
    stranger.useridset("bert")
    stranger.connecttoserver() // => 0
    stranger.createinstance(none) // => 92
    stranger.disconnectserver() // => 0
    stranger.disconnectserver() // => 57
    link.disconnectserver() // => 0
    far.add(1, 1) // => 2
end subroutine
