global type early from nonvisualobject autoinstantiate
    long rank
end type

event constructor
    made++
    place.x++
    rank = place.x
    log += String(rank)
    names[rank] = log
    sqlca.connecttext = String(rank + UpperBound(none))
end event
