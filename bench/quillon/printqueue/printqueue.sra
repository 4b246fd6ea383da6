// Printers that share a queue. Jobs wait in an array from which the first one is taken.
global type printqueue from application
end type

event open
    int out = FileOpen("/dev/stdout", filestream, filewrite)
    spooler office = create spooler
    long minute, number = 0
    for minute = 1 to 90000
        int k
        for k = 1 to Mod(minute * 7, 5)
            number++
            print_job one = create print_job
            one.owner = "user" + String(Mod(number, 40))
            one.pages = 1 + Mod(number * 11, 24)
            one.urgent = Mod(number, 17) = 0
            one.since = minute
            office.accept(one)
        end for
        office.work(minute)
    end for
    FileWriteEx(out, Blob("printed " + String(office.printed) + " jobs, " + String(office.pages) + " pages, waiting " + String(office.waiting()) + "~n", encodingutf8))
    FileWriteEx(out, Blob("refused " + String(office.refused) + ", longest wait " + String(office.longest) + "~n", encodingutf8))
    FileWriteEx(out, Blob("most pages: " + office.busiest_user() + "~n", encodingutf8))
end event
