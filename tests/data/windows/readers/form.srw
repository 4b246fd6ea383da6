global type form from window
    title = "Heard"
    width = 1600, height = 1100
end type

type delivery from groupbox within form
    x = 40, y = 20, width = 1400, height = 250
    text = "&Delivery"
end type

type post from radiobutton within form
    x = 100, y = 120, width = 500, height = 80
    text = "By post"
end type

type save from picturebutton within form
    x = 40, y = 320, width = 400, height = 120
    text = "Save"
end type

type notes from singlelineedit within form
    x = 500, y = 320, width = 600, height = 90
end type

type more from commandbutton within form
    x = 40, y = 480, width = 400, height = 120
    text = "More"
    flat = true
end type

type help from statichyperlink within form
    x = 500, y = 480, width = 400, height = 70
    text = "Help"
end type

type fruit_label from statictext within form
    x = 40, y = 660, width = 400, height = 70
    text = "Fruit"
end type

type fruit from dropdownlistbox within form
    x = 500, y = 640, width = 600, height = 400
    item = {"Apples", "Pears"}
    text = "Apples"
    allowediting = true
end type
