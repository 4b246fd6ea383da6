// Windows that wait for an answer open each other, from a button on a page of a tab.
global type nested from application
end type

event open
    desk below
    Open(below)
end event

event systemerror
    message.doubleparm = -1
end event
