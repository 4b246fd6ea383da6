global type address from userobject
end type

type street from singlelineedit within address
    string text = "street"
end type

type city from singlelineedit within address
    string text = "city"
end type
