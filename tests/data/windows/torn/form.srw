global type form from window
    title = "Torn"
    width = 2600, height = 1400
end type

event open
    note.SetData("text/plain", "Ada")
    page.objectdata = Blob(
        "%PDF-1.4~n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj~n2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj~n" +
        "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 72 144]>>endobj~ntrailer<</Root 1 0 R>>~n", encodingutf8)
end event

type note from olecontrol within form
    x = 40, y = 40, width = 1200, height = 1000
    displaytype = oledisplayicon
end type

event @NOTE@
    @END@
    Close(parent)
end event

type page from olecontrol within form
    x = 1300, y = 40, width = 1200, height = 1000
end type

event @PAGE@
    @END@
    Close(parent)
end event
