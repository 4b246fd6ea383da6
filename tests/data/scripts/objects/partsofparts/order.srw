global type order from form
end type

type home from form`home within order
end type

type city from address`city within home
    string text = "changed, too"
end type
