global type bar from ribbonbar
    width = 2600
end type

event constructor
    long panel
    ribboncomboboxitem field
    panel = this.insertpanellast(this.insertcategorylast("&Home"), "Find")
    this.insertcategorylast("&View")
    field = create ribboncomboboxitem
    field.label = "Find"
    field.allowedit = true
    field.additem("Oslo")
    field.additem("Rome")
    this.insertcomboboxlast(panel, field)
    field.label = "In"
    this.insertcomboboxlast(panel, field)
    this.insertsmallbuttonlast(panel, "&Go", "ue_go", "")
end event
