// Started by bench_components with the server's address: tells the microseconds of a call, and the
// milliseconds of a result with 100,000 rows.
global type components from application
end type

event open
    connection server = create connection
    tally counter
    resultset found
    long i, sum, began, of_calls, of_rows, out
    server.drivernameset("AppServer")
    server.locationnameset(commandline)
    server.applicationnameset("components")
    server.useridset("ada")
    if server.connecttoserver() <> 0 then return
    server.createinstance(counter)
    for i = 1 to 1000
        sum += counter.add(i, 1)
    end for
    began = CPU()
    for i = 1 to 20000
        sum += counter.add(i, 1)
    end for
    of_calls = CPU() - began
    counter.fill(100000)
    found = counter.all()
    began = CPU()
    for i = 1 to 5
        found = counter.all()
    end for
    of_rows = CPU() - began
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob(String(of_calls / 20) + " " + String(of_rows / 5) + "~n", encodingutf8))
end event
