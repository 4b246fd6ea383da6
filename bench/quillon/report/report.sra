global type report from application
end type

event open
    string line, report
    long i, r, total = 0
    double price
    for r = 1 to 600
        report = ""
        for i = 1 to 1000
            price = i * 1.25
            line = String(i) + ";" + String(price, "0.00") + ";" + String(Mod(i, 7)) + "~r~n"
            report += line
        end for
        total += Len(report)
    end for
    MessageBox("", String(total))
end event
