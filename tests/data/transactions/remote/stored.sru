global type stored from transaction
    string told
    long stops
    boolean disconnects
end type

type prototypes
    function long add (long a, int b) procedure
    function string repeated (string t, long n) procedure alias "pg_catalog.repeat"
    function string shown (decimal{2} n) procedure
    function double half (double n) procedure
    function char initial (string t) procedure
    function long divide (long a, long b, ref long rest) procedure
    subroutine grow (ref string t, ref blob b) procedure
    subroutine swap (ref long a, ref long b) procedure
    subroutine next_values (ref int i, ref byte y, ref ulong u, ref longlong l, ref real r, ref decimal n, ref boolean f, ref date d, ref time t, ref datetime m) procedure
    subroutine reverse_all (ref string items[], ref long numbers[]) procedure
    function int book (long n) procedure
    function long total (long numbers[]) procedure
    subroutine remark (string t) procedure
    subroutine missing () procedure
    subroutine blobs (blob items[]) procedure
    subroutine objects (nonvisualobject it) procedure
end prototypes

event sqlpreview
    if sqlfunc = sqlprocedure then told = sqlsyntax
    return stops
end event

event dberror
    told = String(code) + " " + sqlsyntax
    return 0
end event

event dbnotification
    told = command + ": " + dbmessage
    if disconnects then disconnect using this;
    return 0
end event
