global type address from userobject
end type

type street from singlelineedit within address
    long hint = 3
    string text = "Main"
end type

type city from singlelineedit within address
end type
