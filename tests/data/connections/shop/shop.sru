// What a server tells its application, and what clients may ask of each other.
global type shop from nonvisualobject
    connectionlistener door
end type

public function connection connect (string user, string password)
    connection made = create connection
    made.drivernameset("@DRIVER@")
    made.applicationnameset("@NAME@")
    made.useridset(user)
    made.passwordset(password)
    made.connecttoserver()
    return made
end function

// What a connection tells in the end.
public function long wait_for (connection told, long number)
    long tries
    while told.drivererrorcodeget() <> number and tries < 2000000
        Yield()
        tries++
    end while
    return told.drivererrorcodeget()
end function

public subroutine finish ()
    door.stoplistening()
end subroutine

public subroutine test_without_a_server ()
    connection nobody = connect("anna", "")
    nobody.drivererrorcodeget() // => 53
    orders o
    nobody.createinstance(o) // => 57
    IsValid(o) // => false
    connectioninfo infos[]
    nobody.getserverinfo(infos) // => 0
    nobody.remotestoplistening() // => 57
    nobody.disconnectserver() // => 57
    doomed idle = create doomed
    idle.disconnectserver() // => 57
    IsValid(idle) // => true
end subroutine

public subroutine test_connections_end_in_their_event ()
    doomed nobody = create doomed
    nobody.drivernameset("@DRIVER@")
    nobody.applicationnameset("@NAME@")
    nobody.connecttoserver() // => 53
    IsValid(nobody) // => false
end subroutine

public subroutine test_listening ()
    door = create connectionlistener
    door.startlistening() // => 92
    door.drivernameset("Local")
    door.startlistening() // => 50
    door.drivernameset("@DRIVER@")
    door.applicationnameset("@NAME@")
    door.islistening() // => false
    door.startlistening() // => 0
    door.islistening() // => true
    door.startlistening() // => 50
end subroutine

public subroutine test_the_application_decides ()
    connection refused = connect("thief", "")
    refused.drivererrorcodeget() // => 50
    Pos(refused.drivererrorstrget(), "thief") > 0 // => true
    orders o
    refused.createinstance(o) // => 57
    connection broken = connect("broken", "")
    broken.drivererrorcodeget() // => 1
    connection anna = connect("anna", "secret")
    anna.drivererrorcodeget() // => 0
    anna.connecttoserver() // => 50
    anna.createinstance(o) // => 0
    o.user() // => anna
    o.password() // => secret
end subroutine

public subroutine test_each_client_has_its_session ()
    connection anna = connect("anna", ""), bert = connect("bert", "")
    orders o, p
    anna.createinstance(o)
    bert.createinstance(p)
    o.count() + o.count() + p.count() // => 4
    o.user() + p.user() // => annabert
    slip given
    late_orders late
    anna.createinstance(late)
    given.number = 5
    late.first = given
    late.first.number // => 5
end subroutine

// Takes its own connection along.
public subroutine fail_in_the_middle (boolean cleans_up)
    orders o, nobody
    connection anna = connect("anna", "")
    anna.createinstance(o)
    o.book()
    try
        nobody.count()
    finally
        if cleans_up then destroy anna
    end try
end subroutine

// Nobody goes on with what somebody has begun who has failed. The next one waits until it has ended.
public subroutine test_failed_clients_leave_no_half ()
    connection bert
    orders o
    int i
    for i = 1 to 2
        try
            fail_in_the_middle(i = 2)
        catch (nullobjecterror e)
        end try
        bert = connect("bert", "")
        bert.createinstance(o)
        o.book() = i // => true
        if i = 1 then destroy bert
    end for
    o.commit_books()
    bert.createinstance(o, "stillborn_orders") <> 0 // => true
    bert.createinstance(o)
    o.book() // => 3
    o.tear_up()
    bert.disconnectserver() // => 0
end subroutine

// Its last commit is that of the server.
public subroutine test_refused_work_is_told ()
    connection anna = connect("anna", "")
    orders o
    anna.createinstance(o)
    o.sell(2) // => sold 0
    anna.disconnectserver() // => 50
    Pos(anna.drivererrorstrget(), "FOREIGN KEY") > 0 // => true
    anna.connecttoserver() // => 0
    anna.createinstance(o)
    o.sold() // => 0
    anna.disconnectserver() // => 0
end subroutine

public subroutine test_what_is_not_passed_is_named ()
    connection anna = connect("anna", "")
    orders o
    string told
    anna.createinstance(o)
    try
        o.sheet()
    catch (runtimeerror e)
        told = e.text
    end try
    Pos(told, "datastore") > 0 // => true
end subroutine

public subroutine test_traces ()
    connection anna = create connection
    string told, wanted[] = {"ConnectToServer", "Create Object : className(orders)", "orders.count(", "numArgs(0) SYNCHRONOUS", "Release Object", "DisconnectServer"}
    blob bytes
    orders o
    int file, i
    anna.drivernameset("@DRIVER@")
    anna.applicationnameset("@NAME@")
    anna.traceset("Connection=1, ObjectLife=1, ObjectCalls=1, Log=calls.txt")
    anna.connecttoserver() // => 0
    anna.createinstance(o)
    o.count() // => 1
    o = null
    anna.disconnectserver()
    anna.traceset("")
    file = FileOpen("calls.txt", filestream, fileread)
    FileReadEx(file, bytes)
    FileClose(file)
    told = String(bytes, encodingutf16le)
    for i = 1 to UpperBound(wanted)
        Pos(told, wanted[i]) > 0 // => true
    end for
end subroutine

public subroutine test_clients_are_called_until_they_have_left ()
    connection anna = connect("anna", "")
    orders o, own = create orders
    anna.createinstance(o)
    o.keep(own)
    anna.disconnectserver() // => 0
    own.count() // => 2
    // In the middle of a call of the server.
    anna = connect("anna", "")
    anna.createinstance(o)
    own.left_by = anna
    o.post call_back(own)
    while own.calls < 100
        Yield()
    end while
    anna.drivererrorcodeget() // => 0
end subroutine

// Nobody on the way waits for the client, who waits himself.
public subroutine test_posted_calls_pass_through_sessions ()
    connection anna = connect("anna", "")
    orders o, own = create orders
    anna.createinstance(o)
    o.post_by_other(own)
    o.count() // => 1
    while own.calls = 0
        Yield()
    end while
    anna.disconnectserver() // => 0
end subroutine

public subroutine test_classes_of_the_system_are_not_served ()
    connection anna = connect("anna", "")
    nonvisualobject any_object
    string names[] = {"systemfunctions", "transaction", "connection", "nonvisualobject", "application", "missing"}
    int i
    for i = 1 to UpperBound(names)
        anna.createinstance(any_object, names[i]) // => 50
    end for
    IsValid(any_object) // => false
end subroutine

public subroutine test_administration ()
    connection anna = connect("anna", ""), root = connect("root", "")
    connectioninfo infos[], own[]
    anna.getserverinfo(own) // => 1
    own[1].connectuserid // => anna
    own[1].callcount > 0 // => true
    DaysAfter(Date(own[1].connecttime), Today()) // => 0
    anna.remotestopconnection(own[1].clientid) // => 50
    root.getserverinfo(infos) >= 2 // => true
    infos[1].connectuserid // => root
    root.remotestopconnection("nobody") // => 50
    root.remotestopconnection(own[1].clientid) // => 0
    wait_for(anna, 75) // => 75
    orders o
    anna.createinstance(o) // => 57
    root.remotestoplistening() // => 0
    wait_for(root, 75) // => 75
    door.islistening() // => false
    connect("anna", "").drivererrorcodeget() // => 53
    door.stoplistening() // => 50
end subroutine

public subroutine test_local_connections ()
    connection here = create connection
    here.drivernameset("local")
    here.connecttoserver() // => 0
    orders o
    here.createinstance(o) // => 0
    o.count() // => 1
    here.remotestoplistening() // => 50
    here.disconnectserver() // => 0
end subroutine
