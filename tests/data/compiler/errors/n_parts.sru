// What a window and its parts begin with.
global type n_parts from window
    widht = 900                              //! n_parts has no field widht that it could begin with a value; a new field needs a type
    width = "wide"                           //! string can't be turned into integer
    height = 900.5
    long x = 5                               //! An ancestor has x with another type
    enabled = 1                              //! integer can't be turned into boolean
    windowtype = sometype                    //! The value of windowtype must be known now: a literal, or a constant
    menuname = "m_nobody"                    //! There is no menu m_nobody
    icon = "customer.ico", pointer = 5       //! integer can't be turned into string
    control = {5}                            //! The value of control must be known now: a literal, or a constant
    title = "Parts"
    title = "Again"                          //! title is declared already
end type

type other from window within n_parts        //! other can't be a part of n_parts, which takes only controls
end type

type bar from menu within n_parts            //! bar can't be a part of n_parts, which takes only controls
    shortcut = "F13"                         //! F13 is no shortcut; one looks like Ctrl+S, Alt+Shift+F5 or Del
end type

type button from commandbutton within bar    //! button can't be a part of bar, which takes only menus
end type

type button from checkbox within n_parts     //! button is declared already: an entry has one type of a name
end type

type title from statictext within n_parts    //! title is a field of n_parts already; the part needs another name
end type
