global type countdown from timing
    long remaining = 3
end type

event timer
    MessageBox("tick", remaining)
    remaining--
    if remaining = 0 then stop()
end event
