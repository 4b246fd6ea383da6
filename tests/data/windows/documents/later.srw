// Its documents come from the entry "stored".
global type later from window
    width = 2600, height = 1400
end type

type first from olecontrol within later
    x = 40, y = 40, width = 1200, height = 1000
    entryname = "stored"
    displaytype = oledisplayicon
end type

type second from olecontrol within later
    x = 1300, y = 40, width = 1200, height = 1000
    entryname = "stored.bin", entryindex = 1
    displaytype = oledisplayicon
end type

type third from olecontrol within later
    entryname = "stored", entryindex = 2
end type
