// While a script waits for a shared object its window is painted, and paints with the help of another one. Meanwhile
// the first one wants to tell something: it can't, since each would wait for the other for ever.
global type paintwaits from application
end type
global string way
global helper board, slow

event open
    form it
    way = CommandParm()
    SharedObjectRegister("helper", "board")
    SharedObjectRegister("helper", "slow")
    SharedObjectRegister("helper", "busy")
    SharedObjectGet("board", board)
    SharedObjectGet("slow", slow)
    Open(it)
end event

event close
    SharedObjectUnregister("board")
    SharedObjectUnregister("slow")
    SharedObjectUnregister("busy")
end event
