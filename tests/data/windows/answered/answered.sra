// A window fails when it has answered, and the script of the error opens another one.
global type answered from application
end type

global long answer

event open
    question first
    OpenWithParm(first, 5)
    answer = message.doubleparm
end event

event systemerror
    question another
    OpenWithParm(another, 0)
end event

event close
    message.longparm = answer
end event
