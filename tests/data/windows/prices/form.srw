global type form from window
    title = "Prices"
    width = 1500, height = 900
end type

event open
    price.text = "12,50"
end event

type name from singlelineedit within form
    x = 40, y = 40, text = "Tea"
end type

type price from singlelineedit within form
    x = 40, y = 160
end type

type pages from tab within form
    x = 40, y = 300, width = 1300, height = 500
end type

type first from userobject within pages
    text = "First"
end type

type old from singlelineedit within first
    text = "12,50"
end type

type second from userobject within pages
    text = "Second"
end type

type new from singlelineedit within second
    text = "12,50"
end type
