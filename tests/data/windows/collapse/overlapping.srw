global type overlapping from window
    title = "Frame"
    width = 2800, height = 1600
    windowtype = windowmdi
end type

event open
    string what = message.stringparm
    long number
    for number = 1 to 3
        try
            victim sheet
            SetNull(sheet)
            if IsValid(this) then OpenSheetWithParm(sheet, String(number) + what, this)
        catch (runtimeerror error)
        end try
    end for
end event
