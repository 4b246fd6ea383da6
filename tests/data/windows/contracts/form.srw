global type form from window
    title = "Contracts"
    width = 2000, height = 1200
end type

event open
    list.SetTransObject(sqlca)
    list.Retrieve()
end event

type list from gridlet within form
    x = 0, y = 0, width = 1943, height = 800
    gridletname = "offers"
end type

type told from statictext within form
    x = 30, y = 840, width = 1800
end type

type save from commandbutton within form
    x = 30, y = 960, width = 600
    text = "Save"
end type

event clicked
    int answer = list.Update()
    blob content
    selectblob contract into :content from offers where id = 1;
    int file = FileOpen("@FOLDER@/stored.ole", filestream, filewrite, fileexclusive, filereplace)
    FileWriteEx(file, content)
    FileClose(file)
    told.text = String(answer)
end event
