global type priceimport from application
end type

public subroutine parse (string line, ref string fields[])
    string letter, field = "", empty[]
    boolean quoted = false
    long i
    fields = empty
    for i = 1 to Len(line)
        letter = Mid(line, i, 1)
        if letter = '"' then
            quoted = not quoted
        elseif letter = "," and not quoted then
            fields[UpperBound(fields) + 1] = field
            field = ""
        else
            field += letter
        end if
    end for
    fields[UpperBound(fields) + 1] = field
end subroutine

event open
    string codes[], fields[], text, line
    decimal{2} prices[], price
    long i, k, start, finish, up = 0, down = 0, same = 0, fresh = 0
    for i = 1 to 200
        codes[i] = "X" + String(i * 2, "000")
        prices[i] = i * 1.25
    end for
    text = ""
    for i = 1 to 30000
        text += 'X' + String(Mod(i * 7, 420), "000") + ',"Screw, size ' + String(Mod(i, 12)) + '",' + String(Mod(i * 7, 420) * 0.625 + Mod(i, 3) - 1, "0.00") + ',box~n'
    end for
    start = 1
    finish = Pos(text, "~n", start)
    while finish > 0
        line = Mid(text, start, finish - start)
        parse(line, fields)
        price = Dec(fields[3])
        for k = 1 to UpperBound(codes)
            if codes[k] = fields[1] then exit
        end for
        if k > UpperBound(codes) then
            fresh++
        elseif price > prices[k] then
            up++
        elseif price < prices[k] then
            down++
        else
            same++
        end if
        start = finish + 1
        finish = Pos(text, "~n", start)
    end while
    MessageBox("", "up " + String(up) + ", down " + String(down) + ", same " + String(same) + ", new " + String(fresh))
    MessageBox("", fields[2])
end event
