global type job from nonvisualobject
    long counted
end type

public subroutine spin ()
    while true
        counted++
    end while
end subroutine

public subroutine count ()
    for counted = 1 to 9999
    end for
end subroutine

on job.destroy
    MessageBox("job", String(counted))
end on
