// A pipeline whose other database goes in the middle.
global type copying from nonvisualobject
end type

public subroutine test_a_lost_connection_ends_it ()
    transaction here = create transaction
    transaction there = create transaction
    here.connecttext = ":memory:"
    connect using here;
    @CONNECTION@
    connect using there;
    there.sqlstatus                             // => long 0
    execute immediate "create table parts (id integer)" using here;
    long i
    for i = 1 to 500
        insert into parts values (:i) using here;
    end for
    execute immediate "create temporary table parts (id integer)" using there;
    cut pipe = create cut
    datastore refused = create datastore
    pipe.target = there
    pipe.definitiontext = "update parts~nretrieve~nselect id from parts order by id;~nend retrieve~nlong id key~n"
    pipe.Start(here, there, refused)            // => integer -1
    refused.RowCount()                          // => long 0
    there.sqlstatus                             // => long -1
    there.messagetext = ""                      // => boolean false
    here.sqlstatus                              // => long 0
end subroutine

type cut from pipeline
    transaction target
end type

event pipemeter
    if rowsread = 200 then
        execute immediate "select pg_terminate_backend(pg_backend_pid())" using target;
    end if
end event
