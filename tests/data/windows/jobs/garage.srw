// Its title tells for which job each text counts, and which job becomes the active one.
global type garage from window
    width = 4000, height = 2400
    windowtype = windowmdi
    job here, one, two
end type

event open
    OpenSheetWithParm(one, "1", this, 0, arrangelayer)
    OpenSheetWithParm(two, "2", this, 0, arrangelayer)
end event

event size
    bar.width = this.workspacewidth()
    sheets.move(0, bar.height)
    sheets.resize(bar.width, this.workspaceheight() - bar.height)
end event

public subroutine note (string what)
    title = title + what + here.number + " "
end subroutine

type bar from ribbonbar within garage
    width = 3900
end type

event constructor
    int panel
    ribboncomboboxitem box
    ribbonspinitem spin
    box = create ribboncomboboxitem
    box.label = "Mechanic"
    box.allowedit = true
    box.modified = "ue_mechanic"
    spin = create ribbonspinitem
    spin.label = "Hours"
    spin.allowedit = true
    spin.changed = "ue_hours"
    panel = insertpanellast(insertcategorylast("Job"), "Work")
    insertcomboboxlast(panel, box)
    insertspinlast(panel, spin)
end event

event ue_mechanic (long handle)
    ribboncomboboxitem box
    getcombobox(handle, box)
    parent.note(box.text + ":")
end event

event ue_hours (long handle, long value)
    parent.note(String(value) + ":")
end event

type sheets from mdiclient within garage
end type
