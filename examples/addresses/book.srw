// All people on the left, the chosen one on the right.
global type book from window
    title = "Address book"
    width = 2240, height = 1240
    resizable = false, maximizebox = false
    long numbers[]                         // of the people in the list
    long chosen                            // the number of the one that shows; 0 for a new one
    string shown                           // what the fields held when that one came
end type

event open
    show_list()
    clear_form()
end event

event closequery
    if not may_leave() then return 1
end event

// Those whose names have what is typed into the search field.
public subroutine show_list ()
    long number, nobody[]
    string found, wanted = "%" + search.text + "%"
    declare people cursor for
        select number, name from people where name like :wanted order by lower(name);

    people_found.Reset()
    numbers = nobody
    open people;
    fetch people into :number, :found;
    while sqlca.sqlstatus = 0
        numbers[people_found.AddItem(found)] = number
        if number = chosen then people_found.SelectItem(UpperBound(numbers))
        fetch people into :number, :found;
    end while
    close people;
end subroutine

public subroutine show_person (long number)
    string its_name, its_phone, its_notes
    date its_birthday
    select name, phone, born, notes into :its_name, :its_phone, :its_birthday, :its_notes
      from people where number = :number;
    chosen = number
    name.text = its_name
    phone.text = its_phone
    notes.text = its_notes
    if IsNull(its_birthday) then born.text = "" else born.text = String(its_birthday)
    remove.enabled = true
    shown = typed()
end subroutine

public subroutine clear_form ()
    chosen = 0
    name.text = ""
    phone.text = ""
    born.text = ""
    notes.text = ""
    remove.enabled = false
    shown = typed()
    name.SetFocus()
end subroutine

public function string typed ()
    return name.text + "~n" + phone.text + "~n" + born.text + "~n" + notes.text
end function

// Asks what becomes of typed texts that are not saved yet.
public function boolean may_leave ()
    long answer = 2
    if typed() <> shown then
        answer = MessageBox("Address book", "Save the changes?", iconquestion, buttonsyesnocancel)
    end if
    if answer = 1 then return keep()
    return answer = 2
end function

public function boolean keep ()
    date its_birthday
    long number = chosen
    if name.text = "" then
        name.SetFocus()
        return false
    end if
    if born.GetData(its_birthday) <> 1 then
        if born.text <> "" then
            MessageBox("Born", "There is no such day")
            born.SetFocus()
            return false
        end if
        its_birthday = null
    end if
    if number = 0 then
        insert into people (name, phone, born, notes) values (:name.text, :phone.text, :its_birthday, :notes.text);
        if sqlca.sqlstatus = 0 then select last_insert_rowid() into :number;
    else
        update people set name = :name.text, phone = :phone.text, born = :its_birthday, notes = :notes.text
         where number = :number;
    end if
    if not is_stored() then return false
    chosen = number
    shown = typed()
    remove.enabled = true
    show_list()
    return true
end function

// Commits what the last statement has written. If one of them has failed, the user is told.
public function boolean is_stored ()
    if sqlca.sqlstatus = 0 then commit;
    if sqlca.sqlstatus = 0 then return true
    MessageBox("This could not be saved", sqlca.messagetext)
    return false
end function

type search from singlelineedit within book
    x = 40, y = 40, width = 800
    placeholdertext = "Search"
end type

event change
    show_list()
end event

type people_found from listbox within book
    x = 40, y = 160, width = 800, height = 960
end type

event selchange
    long wanted = numbers[selectedindex()]
    if typed() = shown then
        show_person(wanted)
        return
    end if
    if may_leave() then show_person(wanted)
    show_list()                            // selects the one that shows now
end event

type name_label from statictext within book
    x = 900, y = 56, width = 300
    text = "&Name"
end type

type name from singlelineedit within book
    x = 1220, y = 40, width = 940
    limit = 80
end type

type phone_label from statictext within book
    x = 900, y = 176, width = 300
    text = "&Phone"
end type

type phone from singlelineedit within book
    x = 1220, y = 160, width = 940
    limit = 40
end type

type born_label from statictext within book
    x = 900, y = 296, width = 300
    text = "&Born"
end type

type born from editmask within book
    x = 1220, y = 280, width = 480
    maskdatatype = maskdate
    dropdowncalendar = true
end type

type notes_label from statictext within book
    x = 900, y = 416, width = 300
    text = "N&otes"
end type

type notes from multilineedit within book
    x = 1220, y = 400, width = 940, height = 560
end type

type add from commandbutton within book
    x = 900, y = 1024
    text = "N&ew"
end type

event clicked
    if not may_leave() then return
    clear_form()
    show_list()
end event

type remove from commandbutton within book
    x = 1330, y = 1024
    text = "&Delete"
end type

event clicked
    if MessageBox("Address book", "Delete " + name.text + "?", iconquestion, buttonsyesno) <> 1 then return
    delete from people where number = :chosen;
    if not is_stored() then return
    clear_form()
    show_list()
end event

type save from commandbutton within book
    x = 1760, y = 1024, width = 400
    text = "&Save"
    default = true
end type

event clicked
    keep()
end event
