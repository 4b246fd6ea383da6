global type asks from window
    title = "Asks"
    windowtype = windowresponse
    width = 900, height = 400
end type

type answer from singlelineedit within asks
    x = 40, y = 40, width = 600
end type
