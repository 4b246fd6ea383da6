// A list of names, and the document of the chosen one. A double click opens it; what is saved there is in the
// database at once.
global type desk from window
    title = "Papers"
    width = 3600, height = 2400
    string shown                           // the name of the document
end type

event open
    string name
    declare all_names cursor for select name from papers order by name;
    open all_names;
    fetch all_names into :name;
    while sqlca.sqlstatus = 0
        names.AddItem(name)
        fetch all_names into :name;
    end while
    close all_names;
end event

event size
    names.height = newheight - 260
    paper.resize(newwidth - 1000, newheight - 80)
    add.y = newheight - 180
    copy_out.y = newheight - 180
end event

event close
    disconnect;
end event

type names from listbox within desk
    x = 40, y = 40, width = 880, height = 2000
    sorted = true
end type

event selchange
    blob content
    shown = SelectedItem()
    selectblob content into :content from papers where name = :shown;
    paper.objectdata = content
end event

type add from commandbutton within desk
    x = 40, y = 2080, width = 420
    text = "&Add ..."
end type

event clicked
    string path, name
    if GetFileOpenName("Add a document", path, name) <> 1 then return
    if paper.InsertFile(path) <> 0 then
        MessageBox("Papers", path + " can't be read.")
        return
    end if
    delete from papers where name = :name;
    insert into papers (name) values (:name);
    shown = name
    paper.keep()
    if names.FindItem(name, 0) < 1 then names.AddItem(name)
    names.SelectItem(name, 0)
end event

type copy_out from commandbutton within desk
    x = 500, y = 2080, width = 420
    text = "&Save as ..."
end type

event clicked
    string path, name = shown
    if name = "" then return
    if GetFileSaveName("Save a copy", path, name) <> 1 then return
    if paper.SaveAsDirect(path) <> 0 then MessageBox("Papers", path + " can't be written.")
end event

type paper from olecontrol within desk
    x = 960, y = 40, width = 2600, height = 2200
    border = true
end type

public subroutine keep ()
    blob content = objectdata
    updateblob papers set content = :content where name = :shown;
    if sqlca.sqlstatus = 0 then commit;
    if sqlca.sqlstatus < 0 then MessageBox("Not saved", sqlca.messagetext)
end subroutine

// Its program has saved it, or there is a picture of its first page now.
event save
    keep()
end event

event viewchange
    keep()
end event
