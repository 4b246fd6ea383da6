global type endless from application
end type

event open
    job short, long_one
    SharedObjectRegister("job", "short")
    SharedObjectRegister("job", "long")
    SharedObjectGet("short", short)
    SharedObjectGet("long", long_one)
    long_one.post spin()
    short.post count()
    message.longparm = 7
end event
