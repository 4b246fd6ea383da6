// When it is told how many rows it writes, it waits before the last one until it is let go on.
global type slowstore from datastore
    long before_last
    boolean is_writing
end type

event sql
    if before_last = 0 then return 0
    before_last --
    if before_last > 0 then return 0
    is_writing = true
    while is_writing
        Yield()
    end while
end event
