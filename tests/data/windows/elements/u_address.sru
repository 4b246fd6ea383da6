global type u_address from u_base
end type

type street from singlelineedit within u_address
    width = 300, height = 90
end type

type book from tab within u_address
    x = 320, width = 400, height = 280
end type

type page from userobject within book
    text = "Page"
end type

type note from singlelineedit within page
    width = 300, height = 90
end type
