global type browser from application
end type

event open
    viewer it
    WebBrowserSet("downloadfolder", "$DOWNLOADS")
    OpenWithParm(it, "$ADDRESS")
end event
