// Serves the prices of the shop.
global type shop from window
    title = "Shop"
    width = 1000, height = 400
    string apple = "1.20", length, told
    event asked ovm_dderequest
    event given ovm_ddepoke
    event commanded ovm_ddeexecute
    event linked ovm_ddeadvise
    event left ovm_ddeterminate
end type

type prototypes
    function long raise (long signal) library "libc.so.6"
end prototypes

event open
    shop second
    StartServerDDE("shop", "prices")
    if StartServerDDE("shop", "more") <> -1 then title = "Serves two"
end event

event asked
    string application, topic, item, text
    GetDataDDEOrigin(application, topic, item)
    case item
        when "apple"
            SetDataDDE(apple)
        when "length"
            SetDataDDE(length)
        when "told"
            SetDataDDE("shop/" + topic + "/" + item + " " + told)
        when "silence"
            return
        when "refusal"
            RespondRemote(false)
        when "back"
            // The till waits for this answer, and gives one itself.
            GetRemote("opinion", text, "till", "desk")
            SetDataDDE("the till says " + text)
        when "large"
            SetDataDDE(Fill("ä~r~n€", 10000000))
        when "forever"
            Sleep(60)
        when "death"
            raise(9)
        when "pause"
            Sleep(5)
        else
            SetDataDDE("none of " + item)
    end case
end event

event given
    string application, topic, item, text
    GetDataDDE(text)
    GetDataDDEOrigin(application, topic, item)
    if item = "apple" then apple = text
    if item = "length" then length = String(Len(text))
    if item = "failure" then length = String(1 / Long(text))
    RespondRemote(item <> "refusal")
end event

event linked
    string application, topic, item
    GetDataDDEOrigin(application, topic, item)
    told += "linked "
    RespondRemote(item <> "refusal")
end event

event commanded
    string command, application
    GetCommandDDE(command)
    GetCommandDDEOrigin(application)
    told += application + ":" + command + " "
    if command = "refusal" then RespondRemote(false)
    if Left(command, 7) = "change " then RespondRemote(SetDataDDE("changed", "shop", "prices", Mid(command, 8)) = 1)
    if command = "stop" then
        StopServerDDE("shop", "prices")
        StartServerDDE("shop", "again")
    end if
    if command = "close" then Close(this)
end event

event left
    told += "left "
end event
