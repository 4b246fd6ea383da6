// A transaction that remembers its events, and can do mischief in them.
global type watched from transaction
    string previewed, failed_statement
    sqlfunction kind
    long error_code, errors
    string at_preview, at_error
end type

event sqlpreview
    previewed = sqlsyntax
    kind = sqlfunc
    string deed = at_preview
    at_preview = ""
    if deed = "stop" then return 1
    perform(deed)
    return 0
end event

event dberror
    errors++
    error_code = code
    failed_statement = sqlsyntax
    string deed = at_error
    at_error = ""
    perform(deed)
    return 0
end event

private subroutine perform (string deed)
    case deed
        when "rollback"
            rollback using this;
        when "disconnect"
            disconnect using this;
        when "destroy"
            destroy this
        when "clear descriptor"
            string none[]
            sqlda.inputstring = none
    end case
end subroutine
