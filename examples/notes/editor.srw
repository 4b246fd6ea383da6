global type editor from window
    title = "Notes"
    width = 4200, height = 2600
end type

event open
    note.SetFocus()
    show_state()
end event

event size
    lay_out()
end event

// Also when the ribbon shows its tabs alone.
public subroutine lay_out ()
    ribbon.width = this.workspacewidth()
    note.y = ribbon.y + ribbon.height
    note.width = this.workspacewidth()
    note.height = bar.y - note.y
end subroutine

event closequery
    if not note.modified then return 0
    if MessageBox("Notes", "Leave without saving?", iconquestion, buttonsyesno) = 2 then return 1
end event

public subroutine show_state ()
    Send(bar.handle, 12, 0, "Pages: " + String(note.pagecount()))
end subroutine

type ribbon from ribbonbar within editor
end type

event constructor
    long home, view, panel
    ribboncheckboxitem dark
    home = this.insertcategorylast("&Home")
    panel = this.insertpanellast(home, "Note")
    this.insertlargebuttonlast(panel, "&Open", "ue_open", "open!")
    this.insertlargebuttonlast(panel, "&Save", "ue_save", "save!")
    this.insertlargebuttonlast(panel, "&Print", "ue_print", "print!")
    panel = this.insertpanellast(home, "Text")
    this.insertsmallbuttonlast(panel, "&Bold", "ue_bold", "bold!")
    this.insertsmallbuttonlast(panel, "Pi&cture", "ue_picture", "picture!")
    this.insertsmallbuttonlast(panel, "&Undo", "ue_undo", "undo!")
    view = this.insertcategorylast("&View")
    panel = this.insertpanellast(view, "Colours")
    this.insertcheckboxlast(panel, "&Dark", "ue_dark")
end event

event categorycollapsed
    parent.lay_out()
end event

event categoryexpanded
    parent.lay_out()
end event

event ue_open (long handle)
    string path, name
    if GetFileOpenName("Open a note", path, name, "rtf", "Notes (*.rtf),*.rtf") = 1 then
        note.InsertDocument(path, true)
        parent.title = name
        parent.show_state()
    end if
end event

event ue_save (long handle)
    string path, name
    if GetFileSaveName("Save the note", path, name, "rtf", "Notes (*.rtf),*.rtf,PDF files (*.pdf),*.pdf") = 1 then
        if note.SaveDocument(path) = 1 then parent.title = name
    end if
end event

event ue_print (long handle)
    if PrintGetPrinters() = "" then
        MessageBox("Notes", "There is no printer. Save can also write a PDF file.")
    else
        note.Print(1, "", true, true)
    end if
end event

event ue_bold (long handle)
    note.SetTextStyle(not note.GetTextStyle(bold), false, false, false, false, false)
end event

event ue_picture (long handle)
    string path, name
    if GetFileOpenName("Insert a picture", path, name, "png", "Pictures (*.png;*.jpg),*.png;*.jpg") = 1 then
        note.InsertPicture(path, 0)
    end if
end event

event ue_undo (long handle)
    note.Undo()
end event

event ue_dark (long handle, long state)
    if state = 1 then ApplyTheme("dark") else ApplyTheme("Do Not Use Themes")
end event

type note from richtextedit within editor
    border = false, popmenu = true
end type

event modified
    parent.show_state()
end event

type bar from statusbar within editor
end type
