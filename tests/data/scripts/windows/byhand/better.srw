// With another menu, another beginning, an extended part and a new one.
global type better from customer
    title = "Better"
    menuname = "m_better"
    saved = 40
end type

type save_button from customer`save_button within better
    text = "&Keep"
end type

type remark from multilineedit within better
end type
