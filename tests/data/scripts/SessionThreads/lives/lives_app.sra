global type lives_app from application
end type

// The session of an object that can't be made tells its own application.
event systemerror
    long nothing
end event
