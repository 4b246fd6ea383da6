global type pages from tab
    width = 2000
end type

type one from userobject within pages
    text = "One"
end type

type ok from commandbutton within one
end type

type two from userobject within pages
    text = "Two"
end type
