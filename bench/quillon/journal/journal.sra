// Writes a journal of doors to a file, then reads it and adds up who came how often, and for how long.
global type journal from application
end type

type visitor from structure
    string name
    long visits
    long minutes
end type

event open
    int file
    long i, j, count, comma, second
    string line, name, told
    visitor people[]
    file = FileOpen("journal.tmp", fileline, filewrite, fileexclusive, filereplace)
    for i = 1 to 400000
        FileWriteEx(file, "door" + String(Mod(i, 4)) + ",guest" + String(Mod(i * 7, 12)) + "," + String(Mod(i, 55)))
    end for
    FileClose(file)

    file = FileOpen("journal.tmp", fileline, fileread)
    while FileReadEx(file, line) >= 0
        comma = Pos(line, ",")
        second = Pos(line, ",", comma + 1)
        name = Mid(line, comma + 1, second - comma - 1)
        for j = 1 to count
            if people[j].name = name then exit
        end for
        if j > count then
            count = j
            people[j].name = name
        end if
        people[j].visits++
        people[j].minutes += Long(Mid(line, second + 1))
    end while
    FileClose(file)
    FileDelete("journal.tmp")
    for j = 1 to count
        told += people[j].name + ":" + String(people[j].visits) + ":" + String(people[j].minutes) + " "
    end for
    MessageBox("", told)
end event
