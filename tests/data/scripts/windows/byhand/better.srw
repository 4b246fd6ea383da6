// With another menu, another beginning, an extended part and a new one.
global type better from customer
    title = "Better"
    menuname = "m_better"
    saved = 40, rate = 1.25
    marks = {7, 8, 9}
end type

public function long last_mark ()
    return marks[3]
end function

type save_button from customer`save_button within better
    text = "&Keep"
end type

type remark from multilineedit within better
end type
