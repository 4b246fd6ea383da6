// Plates to be cut: whatever is in the list is asked by name, some know more than others.
global type shapes from application
end type

event open
    any pieces[]
    long i, round
    double area = 0, edges = 0
    long corners = 0, holes = 0
    disc d
    plate p
    triangle t
    int out
    for i = 1 to 300
        case Mod(i, 3)
            when 0
                d = create disc
                d.radius = Mod(i, 17) + 0.5
                pieces[i] = d
            when 1
                p = create plate
                p.width = Mod(i, 23) + 1
                p.height = Mod(i, 11) + 2
                p.holes = Mod(i, 5)
                pieces[i] = p
            else
                t = create triangle
                t.a = 3
                t.b = 4
                t.c = 5
                pieces[i] = t
        end case
    end for
    for round = 1 to 3000
        for i = 1 to UpperBound(pieces)
            area += pieces[i].dynamic area()
            case ClassName(pieces[i])
                when "plate"
                    p = pieces[i]
                    holes += p.holes
                    corners += 4
                when "triangle"
                    corners += 3
            end case
        end for
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob("area " + String(area, "0.00") + " corners " + String(corners) + " holes " + String(holes) + "~n", encodingutf8))
end event
