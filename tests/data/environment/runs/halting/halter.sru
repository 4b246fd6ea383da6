global type halter from timing
end type

event timer
    MessageBox("tick", "")
    this.post never()
    halt close
end event

public subroutine never ()
    MessageBox("never", "")
end subroutine
