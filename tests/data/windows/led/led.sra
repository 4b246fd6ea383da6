// Scripts that lead somebody on after a question, and what else takes his field away.
global type led from application
end type

event open
    form it
    Open(it)
end event
