// The shortest ways between towns, with a heap of what to look at next.
global type roads from application
end type

event open
    roadmap map
    long from_town, i, sum = 0, unreached = 0
    long distance[]
    string text
    int out
    map = create roadmap
    map.build(1500)
    for from_town = 1 to 100
        distance = map.distances(from_town)
        for i = 1 to UpperBound(distance)
            if distance[i] < 0 then
                unreached++
            else
                sum += distance[i]
            end if
        end for
    end for
    text = "sum " + String(sum) + ", not reached " + String(unreached) + "~n"
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob(text, encodingutf8))
end event
