global type form from window
end type

type home from address within form
end type

type street from address`street within home
    string text = "changed"
    long note = 7
end type

type work from address within form
end type
