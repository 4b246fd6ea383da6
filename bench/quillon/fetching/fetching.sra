// Started by bench_fetching, with the texts of its connection between bars.
global type fetching from application
end type

event open
    long id, rows
    string name
    double amount
    declare everybody cursor for select id, name, amount from people;
    sqlca.connecttext = take(commandline)
    sqlca.connecttext1 = take(commandline)
    sqlca.connecttext2 = take(commandline)
    sqlca.logintext1 = take(commandline)
    connect;
    open everybody;
    fetch everybody into :id, :name, :amount;
    while sqlca.sqlstatus = 0
        if name <> "" and amount > 0 then rows++
        fetch everybody into :id, :name, :amount;
    end while
    close everybody;
    disconnect;
    if rows <> 1000000 then message.longparm = 1
end event

public function string take (ref string texts)
    long bar = Pos(texts, "|")
    string first = Left(texts, bar - 1)
    texts = Mid(texts, bar + 1)
    return first
end function
