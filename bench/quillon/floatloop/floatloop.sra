global type floatloop from application
end type

public function long run (long size, long limit)
    long total = 0, px, py, k
    double ci, cr, zr, zi, t
    for py = 0 to size - 1
        ci = 2.0 * py / 800.0 - 1.0
        for px = 0 to size - 1
            cr = 3.0 * px / 800.0 - 2.0
            zr = 0
            zi = 0
            k = 0
            while k < limit and zr * zr + zi * zi <= 4.0
                t = zr * zr - zi * zi + cr
                zi = 2.0 * zr * zi + ci
                zr = t
                k++
            end while
            total += k
        end for
    end for
    return total
end function

event open
    MessageBox("", run(800, 100))
end event
