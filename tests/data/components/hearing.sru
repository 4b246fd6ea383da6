// What the events for failures of an oleobject answer, and what becomes of the call: one letter for each time,
// f fail, i ignore, r retry, s substitute. Each event notes that it was there.
global type hearing from oleobject
    string exceptions, errors, heard, after_exception
end type

event externalexception
    heard += "x"
    action = chosen(exceptions)
    exceptions = Mid(exceptions, 2)
    result = source + ": " + description
    if after_exception = "clear" then clearobject()
    if after_exception = "renew" then newobject("Test.Counter")
    if after_exception = "destroy" then destroy this
end event

event error
    heard += "e"
    action = chosen(errors)
    errors = Mid(errors, 2)
    result = number
end event

public function exceptionaction chosen (string letters)
    case Left(letters, 1)
        when "i"
            return exceptionignore
        when "r"
            return exceptionretry
        when "s"
            return exceptionsubstitutereturnvalue
    end case
    return exceptionfail
end function

// After a call, reading or writing that the component refuses.
public function string refused (string way, string to_exceptions, string to_errors)
    any result
    string told
    this.newobject("Test.Counter")
    exceptions = to_exceptions
    errors = to_errors
    heard = ""
    result = "unchanged"
    try
        case way
            when "call"
                result = this.refuse()
            when "statement"
                this.refuse()
            when "read"
                result = this.refuse
            when "write"
                this.refuse = 1
        end case
        if IsNull(result) then told = "null" else told = string(result)
    catch (oleruntimeerror problem)
        told = string(problem.number) + " " + problem.source + ": " + problem.description
    end try
    return heard + " " + told
end function

public subroutine test_answers_to_exceptions ()
    refused("call", "i", "")                    // => x null
    refused("call", "ri", "")                   // => xx null
    refused("call", "s", "")                    // => x Counter: It refuses
    refused("call", "f", "")                    // => xe 35 Counter: It refuses
    refused("statement", "i", "")               // => x unchanged
    refused("statement", "f", "")               // => xe 35 Counter: It refuses
    refused("read", "i", "")                    // => x null
    refused("read", "ri", "")                   // => xx null
    refused("read", "s", "")                    // => x Counter: It refuses
    refused("read", "f", "")                    // => xe 39 Counter: It refuses
    refused("write", "i", "")                   // => x unchanged
    refused("write", "ri", "")                  // => xx unchanged
    refused("write", "s", "")                   // => x unchanged
    refused("write", "f", "")                   // => xe 39 Counter: It refuses
end subroutine

public subroutine test_answers_to_errors ()
    refused("call", "f", "i")                   // => xe null
    refused("call", "f", "s")                   // => xe 35
    refused("call", "fs", "r")                  // => xex Counter: It refuses
    refused("read", "f", "i")                   // => xe null
    refused("read", "f", "s")                   // => xe 39
    refused("read", "fi", "r")                  // => xex null
    refused("write", "f", "i")                  // => xe unchanged
    refused("write", "fi", "r")                 // => xex unchanged
    refused("write", "f", "s")                  // => xe 39 Counter: It refuses
end subroutine

// The event ends what waits for it.
public subroutine test_changes_during_a_call ()
    hearing other
    other = create hearing
    other.newobject("Test.Counter")             // => integer 0
    other.count = 5
    other.exceptions = "ri"
    other.after_exception = "renew"
    IsNull(other.refuse())                      // => boolean true
    other.heard                                 // => xx
    other.count                                 // => long 0
    other.exceptions = "r"
    other.after_exception = "clear"
    other.refuse                                // => error 39
    other.isalive()                             // => boolean false
    other.newobject("Test.Counter")             // => integer 0
    other.exceptions = "i"
    other.after_exception = "destroy"
    IsNull(other.refuse)                        // => boolean true
    IsValid(other)                              // => boolean false
    other = create hearing
    other.newobject("Test.Counter")             // => integer 0
    other.after_exception = "destroy"
    other.refuse()                              // => error 35
end subroutine
