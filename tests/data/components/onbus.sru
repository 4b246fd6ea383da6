// A service in Python, as scripts see it (tests/data/bus/service.py).
global type onbus from nonvisualobject
    oleobject service
end type

event constructor
    service = create oleobject
    service.newobject("org.test.Service")
end event

public subroutine test_values ()
    long table[2, 3] = {1, 2, 3, 4, 5, 6}, cube[2, 1, 2] = {1, 2, 3, 4}, back[2, 3], cube_back[2, 1, 2]
    string names[]
    service.echo_y(200)                         // => byte 200
    service.echo_b(true)                        // => boolean true
    service.echo_n(-3)                          // => integer -3
    service.echo_q(65535)                       // => unsignedinteger 65535
    service.echo_u(4000000000)                  // => unsignedlong 4000000000
    service.echo_x(5000000000)                  // => longlong 5000000000
    service.echo_d(1.25)                        // => double 1.25
    service.echo_s("Grüße €")                   // => string Grüße €
    service.echo_s(Date("1850-05-06"))          // => string 1850-05-06
    service.echo_s(12345678901234567890.12)     // => string 12345678901234567890.12
    service.echo_ay(Blob("bytes", encodingutf8)) = Blob("bytes", encodingutf8)  // => boolean true
    names = service.echo_as({"a", "b"})
    names[2]                                    // => b
    back = service.echo_aai(table)
    back[2, 3] = table[2, 3] and back[1, 2] = table[1, 2]               // => boolean true
    cube_back = service.echo_v(cube)
    cube_back[2, 1, 2]                          // => 4
    service.echo_dictionary({"one", 1, "two", "b"}).item("two")         // => string b
end subroutine

public subroutine test_several_results ()
    string text
    double number
    service.several("tea", 4, text, number)     // => long 5
    text + " " + String(number)                 // => tea! 0.5
end subroutine

// What does not fit is refused, and the service hears nothing of it.
public subroutine test_refusals ()
    long before
    before = service.calls()
    service.echo_y(300)                         // => error 33
    service.echo_i("word")                      // => error 33
    service.echo_u(-1)                          // => error 33
    service.echo_i(this)                        // => error 33
    service.echo_i()                            // => error 34
    service.echo_nothing(5)                     // => error 32
    service.calls() - before                    // => 0
end subroutine

public subroutine test_properties ()
    service.title = "Second"
    service.title                               // => string Second
    service.volume = 9
    service.volume                              // => integer 9
    service.tracks[2]                           // => string b
    service.volume = "loud"                     // fails 37
    service.missing                             // => error 36
end subroutine

public function string failure_of_service ()    // => org.test.Error.Stuck: drawer stuck
    try
        service.fail("org.test.Error.Stuck", "drawer stuck")
    catch (oleruntimeerror problem)
        return problem.source + ": " + problem.description
    end try
    return "none"
end function

// Whatever a service does, it is called once, and the script goes on.
public subroutine test_patience ()
    oleobject starting
    long before
    before = service.calls()
    service.late(100)                           // => string late
    service.setautomationtimeout(300)
    service.never()                             // => error 35
    service.late(2500)                          // => error 35
    service.setautomationtimeout(0)
    service.calls() - before                    // => 3
    starting = create oleobject
    starting.newobject("org.test.Startable")    // => integer 0
    starting.die()                              // => error 35
    starting.isalive()                          // => boolean false
    starting.echo_i(5)                          // => long 5
    starting.isalive()                          // => boolean true
end subroutine
