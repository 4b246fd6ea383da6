// Its line says what a timer does.
global type clock from window
    title = "Clock"
    x = 20, y = 20
    width = 1600, height = 600
    form it
end type

type order from singlelineedit within clock
    x = 40, y = 40, width = 1000, height = 90
end type

event change
    if Left(this.text, 4) = "way " then it.way = Mid(this.text, 5)
    if this.text = "tell" then log.text = it.stored()
    it.work(this.text)
end event

type log from multilineedit within clock
    x = 40, y = 160, width = 1000, height = 90
end type

type begin from commandbutton within clock
    x = 40, y = 280, width = 400, height = 90
    text = "Begin"
end type

event clicked
    if IsValid(it) then Close(it)
    delete from lines;
    insert into lines values (1, 'one', 1), (2, 'two', 2), (3, 'three', 3);
    Open(it)
end event
