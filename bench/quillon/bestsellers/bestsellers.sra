global type article from structure
    string name
    string supplier
    decimal{2} turnover
    long orders
end type
global type bestsellers from application
end type
event open
    article list[], temp
    long i, j, r, n
    for r = 1 to 600
        for i = 1 to 100
            list[i].name = "article " + String(Mod(i * 37 + r, 101))
            list[i].supplier = "supplier " + String(Mod(i, 7))
            list[i].turnover = Mod(i * 7919 + r, 1000) / 10.0
            list[i].orders = i
        end for
        n = UpperBound(list)
        for i = 1 to n - 1
            for j = 1 to n - i
                if list[j].turnover < list[j + 1].turnover then
                    temp = list[j]
                    list[j] = list[j + 1]
                    list[j + 1] = temp
                end if
            end for
        end for
    end for
    for i = 1 to 3
        MessageBox("", list[i].name + " " + String(list[i].turnover))
    end for
end event
