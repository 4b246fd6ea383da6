global type form from window
    title = "Form"
    width = 1800, height = 1200
    boolean closes
end type

event timer
    form nowhere
    Timer(0)
    title = "Fired"
    if closes then
        Close(this)
    else
        nowhere.title = "None"
    end if
end event

public function long ask (messagebuttons which)
    Timer(0.01)
    told = ""
    answer = MessageBox("Question", "Save?", iconquestion, which)
    told += "saved"
    return answer
end function

type save from commandbutton within form
    x = 100, y = 100
    text = "Save"
end type

event clicked
    ask(buttonsyesno)
    text = told
end event

type fail from commandbutton within form
    x = 100, y = 300
    text = "Fail"
end type

event clicked
    long zero
    Timer(0.01)
    told = ""
    zero = 1 / zero
end event

type show from commandbutton within form
    x = 100, y = 500
    text = "Show"
end type

event clicked
    text = told
end event

type leave from commandbutton within form
    x = 100, y = 700
    text = "Yes or no"
end type

event clicked
    closes = true
    ask(buttonsyesno)
end event

type cancel from commandbutton within form
    x = 100, y = 900
    text = "Or cancel"
end type

event clicked
    closes = true
    ask(buttonsyesnocancel)
end event
