// Started by bench_components with the server's address: tells the microseconds of a call, and the
// milliseconds of a result with 100,000 rows, the best of some.
global type components from application
end type

event open
    connection server = create connection
    tally counter
    resultset found
    long i, k, sum, began, of_calls, of_rows, out
    server.drivernameset("AppServer")
    server.locationnameset(commandline)
    server.applicationnameset("components")
    server.useridset("ada")
    if server.connecttoserver() <> 0 then return
    server.createinstance(counter)
    of_calls = 1000000
    for i = 1 to 5
        began = CPU()
        for k = 1 to 10000
            sum += counter.add(k, 1)
        end for
        of_calls = Min(of_calls, CPU() - began)
    end for
    counter.fill(100000)
    found = counter.all()
    of_rows = 1000000
    for i = 1 to 5
        began = CPU()
        found = counter.all()
        of_rows = Min(of_rows, CPU() - began)
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob(String(of_calls / 10) + " " + String(of_rows) + "~n", encodingutf8))
end event
