global type form from window
    title = "Pictures"
    width = 2400, height = 1300
    string wrong
    event drawn ovm_drawitem
end type

public subroutine is (string what, long got, long wanted)
    if got = wanted then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

// Of a file whole, as programs get pictures from databases.
public function blob contents (string name)
    blob bytes
    int number
    number = FileOpen(name, filestream, fileread, fileshared)
    FileReadEx(number, bytes)
    FileClose(number)
    return bytes
end function

// Nothing shows of the last picture.
event drawn
    if childid = 1015 then return 1
end event

event open
    is("width of a file in its own size", logo.width, 293)
    is("height", logo.height, 192)
    is("width of a button around 16 pixels", save.width, 101)
    is("height", save.height, 88)
    is("SetPicture", given.setpicture(contents("logo.png")), 1)
    is("width of what was given", given.width, 293)
    is("SetPicture of nonsense", given.setpicture(Blob("no picture")), -1)
    is("Draw", stamp.draw(1900, 900), 1)
    is("Draw", stamp.draw(2000, 900), 1)
    if wrong <> "" then title = "Wrong: " + wrong
end event

type logo from picture within form
    x = 40, y = 40
    picturename = "logo.png"
end type

type stretched from picture within form
    x = 400, y = 40, width = 400, height = 96
    originalsize = false
    picturename = "logo.png"
end type

type framed from picture within form
    x = 850, y = 40, width = 200, height = 176
    originalsize = false
    border = true
    picturename = "User!"
end type

type grey from picture within form
    x = 1150, y = 40
    greyed = true
    picturename = "logo.png"
end type

type inverted from picture within form
    x = 1500, y = 40
    invert = true
    picturename = "logo.png"
end type

type missing from picture within form
    x = 1850, y = 40, width = 300, height = 192
    picturename = "nowhere.png"
end type

type lights from picture within form
    x = 2200, y = 40
    picturename = "lights.gif"
end type

type save from picturebutton within form
    x = 40, y = 300
    originalsize = true
    picturename = "Save!"
end type

type saved from picturebutton within form
    x = 200, y = 300, width = 500, height = 120
    text = "Save &all"
    picturename = "Save!"
end type

type big from picturebutton within form
    x = 40, y = 500, width = 400, height = 400
    text = "Print"
    verticalalignment = verticalbottom
    picturename = "Print!"
end type

type off from picturebutton within form
    x = 500, y = 500, width = 400, height = 400
    enabled = false
    text = "Print"
    verticalalignment = verticalbottom
    picturename = "Print!"
end type

type flat from picturebutton within form
    x = 960, y = 500, width = 400, height = 400
    flat = true
    text = "Delete"
    textcolor = 255
    verticalalignment = verticaltop
    alignment = left
    picturename = "Delete!"
end type

type link from picturehyperlink within form
    x = 1450, y = 500
    picturename = "logo.png"
    hyperlinkaddress = "https://example.com"
end type

type given from picture within form
    x = 1800, y = 500
end type

type stamp from picture within form
    visible = false
    picturename = "Information!"
end type

type veiled from picture within form
    x = 2200, y = 500
    picturename = "Error!"
end type
