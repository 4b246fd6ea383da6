// A table by name, and what a shop does with it: sales by article, customer and month.
global type dictionary from application
end type

event open
    int out = FileOpen("/dev/stdout", filestream, filewrite)
    name_index sales = create name_index, months = create name_index
    long i
    for i = 1 to 300000
        string article = "article " + String(Mod(i * 577, 997))
        string customer = "C" + String(Mod(i * 31, 211), "000")
        sales.add_to(article, Mod(i, 90) + 1)
        sales.add_to(customer, Mod(i, 90) + 1)
        months.add_to(customer + "/" + String(Mod(i, 12) + 1), 1)
    end for
    FileWriteEx(out, Blob("names " + String(sales.count) + " and " + String(months.count) + "~n", encodingutf8))
    FileWriteEx(out, Blob("article 4: " + String(sales.value_of("article 4")) + "~n", encodingutf8))
    FileWriteEx(out, Blob("C007: " + String(sales.value_of("C007")) + "~n", encodingutf8))
    FileWriteEx(out, Blob("C007 in may: " + String(months.value_of("C007/5")) + "~n", encodingutf8))
    string best[]
    best = sales.highest(5)
    for i = 1 to UpperBound(best)
        FileWriteEx(out, Blob(String(i) + ". " + best[i] + " " + String(sales.value_of(best[i])) + "~n", encodingutf8))
    end for
end event
