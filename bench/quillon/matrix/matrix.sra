global type matrix from application
end type

event open
    double a[250, 250], b[250, 250], c[250, 250], total = 0
    long i, j, k
    for i = 1 to 250
        for j = 1 to 250
            a[i, j] = i + j
            b[i, j] = i - j
        end for
    end for
    for i = 1 to 250
        for j = 1 to 250
            double cell = 0
            cell = 0
            for k = 1 to 250
                cell += a[i, k] * b[k, j]
            end for
            c[i, j] = cell
            total += Abs(cell)
        end for
    end for
    MessageBox("", String(LongLong(total)))
end event
