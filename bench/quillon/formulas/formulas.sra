global type formulas from application
end type

event open
    int out = FileOpen("/dev/stdout", filestream, filewrite)
    string sources[] = {"price * quantity * (1 - discount)", "(price + 3) / quantity - 2 * -discount", "max(price, quantity) + min(3, discount * 10)", "2 + + 3", "price * (quantity + 1", "unknown + 1"}
    formula_reader reader = create formula_reader
    name_table names = create name_table
    int i
    for i = 1 to UpperBound(sources)
        try
            expression tree = reader.read(sources[i])
            double total = 0
            long k
            for k = 1 to 200000
                names.put("price", k / 100)
                names.put("quantity", Mod(k, 9) + 1)
                names.put("discount", 0.05)
                total += tree.value(names)
            end for
            FileWriteEx(out, Blob(tree.text() + " -> " + String(total, "0.00") + "~n", encodingutf8))
        catch (formula_error problem)
            FileWriteEx(out, Blob("error at " + String(problem.place) + ": " + problem.text + "~n", encodingutf8))
        end try
    end for
end event
