// Destroys what the call is to write to.
global type careless from extractor
    holder target
end type

event begun
    destroy target
end event
