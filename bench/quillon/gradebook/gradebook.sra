// Keeps the marks of pupils, works out means and ranks, and draws how the marks are spread.
global type gradebook from application
end type

event open
    pupil pupils[], held
    string text
    long i, j, round, spread[6], letters
    double sum
    for i = 1 to 120
        pupils[i].name = "Pupil " + String(i, "000")
        for j = 1 to 8
            pupils[i].marks[j] = Mod(i * 31 + j * j * 7, 6) + 1
        end for
    end for
    for round = 1 to 900
        for j = 1 to 6
            spread[j] = 0
        end for
        for i = 1 to 120
            pupils[i].marks[Mod(round, 8) + 1] = Mod(i * round, 6) + 1
            sum = 0
            for j = 1 to 8
                sum += pupils[i].marks[j]
                spread[pupils[i].marks[j]]++
            end for
            pupils[i].mean = sum / 8
        end for
        for i = 2 to 120
            held = pupils[i]
            j = i - 1
            while j > 0
                if pupils[j].mean < held.mean or (pupils[j].mean = held.mean and pupils[j].name <= held.name) then exit
                pupils[j + 1] = pupils[j]
                j = j - 1
            end while
            pupils[j + 1] = held
        end for
        text = ""
        for j = 1 to 6
            text += String(j) + " " + Fill("#", Int(spread[j] / 5)) + " " + String(spread[j]) + "~n"
        end for
        for i = 1 to 10
            text += String(i, "00") + ". " + pupils[i].name + " " + String(pupils[i].mean, "0.000") + "~n"
        end for
        letters += Len(text)
    end for
    int out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob(text + String(letters) + "~n", encodingutf8))
end event
