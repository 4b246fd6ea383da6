global type form from window
    title = "Writing"
    width = 2600, height = 2400
end type

type order from singlelineedit within form
    x = 40, y = 40, width = 1000, height = 90
end type

event change
    string stored
    long line, character, toline, tocharacter
    case this.text
        when "begin"
            letter.ClearAll()
            letter.PasteRTF("{\rtf1 Dear {\field{\*\fldinst MERGEFIELD who}{\fldrslt Ada}},\par \par Yours, Bob}")

        // What leaves the letter as it was.
        when "reads"
            stored = letter.CopyRTF(false)
        when "reads words"
            letter.SelectTextAll()
            stored = letter.SelectedText()
        when "copies"
            letter.SelectTextAll()
            letter.Copy()
        when "reads a line"
            letter.Position(line, character, toline, tocharacter)
            letter.SelectText(1, 1, 0, 0)
            stored = letter.TextLine()
        when "reads a field"
            letter.InputFieldLocate(firstfield)
            stored = letter.InputFieldCurrentName()
        when "loads again"
            stored = letter.CopyRTF(false)
            letter.ClearAll()
            letter.PasteRTF(stored)
        when "copies header"
            stored = letter.CopyRTF(true, headerband)
        when "counts"
            line = letter.LineCount() + letter.PageCount()
        when "formats and takes it back"
            letter.SelectText(1, 1, 1, 4)
            letter.SetTextStyle(false, false, false, false, false, true)
            letter.Undo()
        when "scrolls"
            letter.Scroll(5)
        when "turns pages"
            letter.ScrollNextPage()
        when "shows pages"
            letter.Preview(true)
            letter.Preview(false)
        when "prints"
            letter.SaveDocument("letter.pdf")
        when "wraps"
            letter.wordwrap = not letter.wordwrap
        when "tools"
            letter.toolbar = not letter.toolbar
        when "size"
            letter.width += 40
            letter.width -= 40
        when "locks"
            letter.displayonly = true
            letter.displayonly = false
        when "disables"
            letter.enabled = false
            letter.enabled = true
        when "hides"
            letter.visible = false
            letter.visible = true
        when "away"
            other.SetFocus()
            letter.SetFocus()
        when "message"
            MessageBox("Well", "Well?")
        when "reads words, message"
            letter.SelectTextAll()
            MessageBox("Well", letter.SelectedText())
        when "reads the header, message"
            letter.SelectTextAll(headerband)
            string selected = letter.SelectedText()
            MessageBox("Well", "Well?")
            if letter.SelectedText() <> selected then letter.Clear()
        when "window"
            aside it
            Open(it)

        // What changes it elsewhere.
        when "above"
            letter.SelectText(1, 1, 0, 0)
            letter.ReplaceText("* ")
        when "line above"
            letter.SelectText(1, 1, 0, 0)
            letter.PasteRTF("{\rtf1 {\b Bob}\par }")
        when "below"
            letter.SelectText(letter.LineCount(), 1, 0, 0)
            letter.ReplaceText("- ")
        when "both"
            letter.SelectText(letter.LineCount(), 1, 0, 0)
            letter.ReplaceText("- ")
            letter.SelectText(1, 1, 0, 0)
            letter.ReplaceText("* ")
        when "words"
            if letter.Find("Yours", false, true, true, true) = 1 then letter.ReplaceText("Ever yours")
        when "bold"
            letter.SelectText(1, 1, 1, 4)
            letter.SetTextStyle(true, false, false, false, false, false)
        when "centred"
            letter.SelectText(1, 1, 0, 0)
            letter.SetAlignment(center)
        when "field"
            letter.InputFieldChangeData("who", letter.InputFieldGetData("who") + "a")
        when "header"
            letter.ShowHeadFoot(true, 1)
            letter.SelectTextAll()
            letter.ReplaceText("Bob")
        when "footer"
            letter.PasteRTF("{\rtf1 1}", footerband)
        when "named header"
            letter.SelectTextAll(headerband)
            letter.ReplaceText("Ada")

        when "tell"
            told.text = letter.CopyRTF(false)
    end case
end event

type other from singlelineedit within form
    x = 1100, y = 40, width = 1000, height = 90
end type

type letter from richtextedit within form
    x = 40, y = 200, width = 2400, height = 1500
end type

event getfocus
    SelectTextAll()
end event

type told from statictext within form
    x = 40, y = 1800, width = 2400, height = 90
end type
