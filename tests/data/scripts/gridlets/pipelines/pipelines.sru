global type pipelines from nonvisualobject
end type

public subroutine test_refused_rows_are_mended ()
    transaction here = create transaction
    transaction there = create transaction
    here.connecttext = ":memory:"
    there.connecttext = ":memory:"
    connect using here;
    parts_pipeline pipe = create parts_pipeline
    datastore refused = create datastore
    pipe.Start(here, there, refused, 0)                 // => integer -1
    connect using there;
    execute immediate "create table old_parts (id integer, name varchar(20), price numeric(9, 2))" using here;
    pipe.Start(here, there, refused, 0)                 // => integer -1
    Pos(there.messagetext, "no such table: parts")      // => long 1
    pipe.told = ""
    execute immediate "create table parts (id integer primary key, name varchar(20), " +
                      "price numeric(9, 2) check (price > 0))" using there;
    long i
    for i = 1 to 250
        insert into old_parts values (:i, 'part', :i - 2) using here;
    end for

    pipe.Start(here, there, refused, 0)                 // => integer 1
    pipe.told                                           // => "start 100/98/2 200/198/2 250/248/2 end "
    refused.RowCount()                                  // => long 2
    Pos(refused.GetItemString(1, "error"), "CHECK") > 0 // => boolean true
    refused.SetItem(1, "price", 5)
    pipe.Repair(there)                                  // => integer 1
    refused.RowCount()                                  // => long 1
    refused.GetItemNumber(1, "id")                      // => double 2
    decimal{2} all
    select sum(price) into :all from parts using there;
    all                                                 // => decimal 30881.00

    pipe.stops = true
    execute immediate "delete from parts" using there;
    pipe.Start(here, there, refused, 10)                // => integer -3
    pipe.rowsread                                       // => long 100
    pipe.definitionname = "nothing"
    pipe.definitiontext                                 // => ""
    pipe.Start(here, there, refused, 0)                 // => integer -1
end subroutine
