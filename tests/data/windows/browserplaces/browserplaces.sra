global type browserplaces from application
end type

event open
    desk it
    WebBrowserSet("downloadfolder", "$DOWNLOADS")
    OpenWithParm(it, "$ADDRESS")
end event
