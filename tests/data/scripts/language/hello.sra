global type hello from application
  string greeting
end type

global long started = 5

event open
    greeting = "Hello " + commandline
end event

public function boolean connected ()        // => boolean true
    return isvalid(sqlca) and isvalid(message)
end function

public function long starts ()              // => long 6
    started++
    return started
end function
