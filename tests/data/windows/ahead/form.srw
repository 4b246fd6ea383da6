global type form from window
    title = "Ahead"
    width = 2600, height = 1400
    boolean ends, works, leads, asks, doubts, stays
    string ended, checked
end type

event open
    long row
    rows.ShareData(others)
    for row = 1 to 40
        rows.InsertRow(0)
    end for
end event

event keydown
    lookup it
    long step
    if key = keyf3 then
        Open(it)
        rows.SetItem(rows.GetRow(), "code", message.stringparm)
        rows.SetColumn("quantity")
    end if
    if key = keyf4 then                            // which takes a while
        for step = 1 to 5
            Yield()
        end for
        rows.SetColumn("price")
    end if
    if key = keyf5 then post lead("note")
    if key = keyescape then stop("Escape")
    if key = keyf6 then                            // until somebody does something
        ends = false
        while not ends
            Yield()
        end while
    end if
end event

public subroutine lead (string column)
    rows.SetColumn(column)
end subroutine

public subroutine stop (string what)
    ends = true
    ended += what + " "
end subroutine

// As a script does that asks a database, or somebody.
public subroutine answer ()
    long step
    if works then work(3)
    if stays then                                  // until somebody stops it
        stays = false
        ends = false
        while not ends and step < 100000
            Yield()
            step++
        end while
    end if
    if asks then
        asks = false
        MessageBox("Ahead", "Go on?")
    end if
end subroutine

public subroutine doubt ()
    if doubts then
        doubts = false
        MessageBox("Ahead", "So much?")
    end if
end subroutine

public subroutine leave ()
    line.SetFocus()
end subroutine

// As a timer's script does.
public subroutine work (long steps)
    long step
    for step = 1 to steps
        Yield()
    end for
end subroutine


type rows from gridlet within form
    x = 40, y = 40, width = 2400, height = 500
    gridletname = "rows"
end type

event clicked
    parent.answer()
end event

event rowchange
    parent.answer()
end event

event itemchange
    parent.doubt()
    parent.answer()
    if leads and gto.name = "article" then post lead("price")
    if leads and gto.name = "note" then post leave()
end event

type order from singlelineedit within form
    x = 40, y = 600, width = 1000, height = 90
end type

event change
    long row, column
    string told
    case this.text
        when "work"
            parent.work(60)
        when "works", "rests"
            works = text = "works"
            leads = false
            checked = ""
        when "asks"
            asks = true
        when "doubts"
            doubts = true
        when "stays"
            stays = true
        when "accept"
            rows.AcceptText()
        when "sort"
            rows.Sort()
        when "others"
            others.AcceptText()
            others.Filter()
        when "begin"
            for row = 1 to rows.RowCount()
                for column = 1 to 5
                    rows.SetItem(row, column, "")
                end for
            end for
            works = false
            leads = true
            line.text = ""
            others.SetRow(1)
            others.SetColumn(1)
        when "ended"
            log.text = ended
            ended = ""
        when "tell"
            for row = 1 to 6
                for column = 1 to 5
                    told += rows.GetItemString(row, column) + "|"
                end for
                told += " "
            end for
            log.text = told + line.text
            if not leads then log.text += "|" + checked
    end case
end event

type log from statictext within form
    x = 40, y = 720, width = 2400, height = 90
end type

type line from singlelineedit within form
    x = 40, y = 850, width = 800, height = 90
end type

event change
    if text <> "" then parent.stop(text)
end event

event modified
    parent.doubt()
    parent.answer()
    checked += text + ","
end event

event getfocus
    parent.answer()
end event

type stopping from commandbutton within form
    x = 1000, y = 850, width = 400, height = 90
    text = "Stop"
end type

event clicked
    parent.stop("click")
end event

type told from commandbutton within form
    x = 1500, y = 850, width = 400, height = 90
    text = "Tell"
end type

event clicked
    checked += "told,"
end event

type others from gridlet within form
    x = 40, y = 980, width = 2400, height = 300
    gridletname = "rows"
end type
