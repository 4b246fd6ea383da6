// What tests ask for that look at an extension from outside.
global type hosted from nonvisualobject
    panel its_panel
end type

public function string use_extension ()
    worker its_worker
    long number
    try
        its_worker = create worker
        number = its_worker.add(1, 2) + triple(3)
        destroy its_worker
    catch (ovxruntimeerror failure)
        return String(failure.number) + " " + failure.librarypath + " " + failure.objectname + " " + failure.routinename
    end try
    return String(number)
end function

public function long work_a_lot ()
    clerk its_clerk
    its_clerk = create clerk
    return its_clerk.work_hard(100000)
end function

public function long turn_panel ()
    its_panel = create panel
    return its_panel.turn() + its_panel.turn()
end function

public subroutine destroy_panel ()
    destroy its_panel
end subroutine
