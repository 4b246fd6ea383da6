global type ledger from transaction
end type

event sqlpreview
    updating.happens("P")
    return 0
end event
