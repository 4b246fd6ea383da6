// Signatures in a Gridlet, which `save` brings through the database and compares with what was drawn.
global type form from window
    title = "Signatures"
    width = 2800, height = 1600
end type

event open
    list.SetTransObject(sqlca)
    list.Retrieve()
end event

type list from gridlet within form
    x = 0, y = 0, width = 2743, height = 1200
    gridletname = "notes"
end type

type told from statictext within form
    x = 30, y = 1240, width = 2600
end type

type save from commandbutton within form
    x = 30, y = 1360, width = 600
    text = "Save"
end type

event clicked
    string drawn, stored
    blob ink
    int done[8]
    string long_one = Fill("<ink/>", 90000)
    list.SetItem(2, "signature", long_one)
    done[1] = list.AcceptText()
    drawn = list.GetItemString(1, "signature")
    done[2] = list.Update()
    commit;
    list.Retrieve()
    stored = list.GetItemString(1, "signature")
    done[3] = list.SaveInkBlob("signature", 1, ink)
    if list.GetItemString(2, "signature") = long_one and stored = drawn and String(ink, encodingutf8) = drawn and Len(drawn) > 100 then done[4] = 1
    done[5] = list.SaveInk("signature", 1, "@FOLDER@/ink.png", inkpng)
    done[6] = list.SaveInkPicture("signature", 1, "@FOLDER@/shown.png", inkpicturepng)
    done[7] = list.SaveInk("customer", 1, "@FOLDER@/none.png", inkpng)
    done[8] = list.SaveInk("signature", 7, "@FOLDER@/none.png", inkpng)
    int i
    told.text = ""
    for i = 1 to 8
        told.text = told.text + String(done[i]) + " "
    end for
end event

type clear from commandbutton within form
    x = 700, y = 1360, width = 600
    text = "Clear"
end type

event clicked
    told.text = String(list.ResetInk("signature", 1)) + " " + String(IsNull(list.GetItemString(1, "signature")))
end event

type again from commandbutton within form
    x = 1400, y = 1360, width = 600
    text = "Draw again"
end type

event clicked
    told.text = String(list.ResetInk()) + " " + list.GetText()
end event
