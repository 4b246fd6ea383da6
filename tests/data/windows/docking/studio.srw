// A docking frame that keeps its layout: what is open when it closes comes back with it.
global type studio from window
    title = "Studio"
    width = 3600, height = 2300
    windowtype = windowdocking
    menuname = "m_studio"
    string log
end type

public subroutine note (string what)
    log += what + " "
end subroutine

event open
    string classes[], names[]
    long number
    window sheet
    if LoadDockingState("studio", classes, names) = 1 then
        for number = 1 to UpperBound(classes)
            OpenSheetFromDockingState(sheet, classes[number], this, names[number])
        end for
        CommitDocking()
        return
    end if
    document one
    panel files
    panel search
    panel output
    OpenSheetAsDocument(one, this, "orders")
    OpenSheetAsDocument(sheet, "document", this, "customers")
    OpenSheetWithParmDocked(files, "Files", this, dockleft, "files")
    OpenSheetWithParmInTabGroup(search, "Search", files, "search")
    OpenSheetWithParmDocked(output, "Output", this, dockbottom, "output")
    output.SetSheetID("log")
end event

event closequery
    SaveDockingState("studio")
end event
