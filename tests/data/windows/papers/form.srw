global type form from window
    title = "Papers"
    width = 2600, height = 1400
end type

event open
    int file = FileOpen("note.txt", filestream, filewrite)
    FileWriteEx(file, Blob("Ada", encodingutf8))
    FileClose(file)
    note.InsertFile("note.txt")
    followed.LinkTo("note.txt")
    page.objectdata = Blob(page_text(), encodingutf8)
end event

// One by two inches, the lower half red.
public function string page_text ()
    return (
        "%PDF-1.4~n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj~n2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj~n" +
        "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 72 144]/Contents 4 0 R>>endobj~n" +
        "4 0 obj<</Length 25>>stream~n1 0 0 rg 0 0 72 72 re f  ~nendstream endobj~ntrailer<</Root 1 0 R>>~n")
end function

type note from olecontrol within form
    x = 40, y = 40, width = 1200, height = 1000
    displaytype = oledisplayicon
    focusrectangle = true
end type

event save
    string text
    GetData(13, text)
    result.text = text
end event

type page from olecontrol within form
    x = 1300, y = 40, width = 1200, height = 1000
    border = true
end type

event viewchange
    result.text = "seen"
end event

type followed from olecontrol within form
    x = 1300, y = 1100, width = 600, height = 200
    displaytype = oledisplayicon
end type

event datachange
    string text
    GetData(13, text)
    result.text = text
end event

type result from statictext within form
    x = 40, y = 1100, width = 1200, height = 100
end type
