global type limits from nonvisualobject
    constant long most = 100
    constant long twice = most * 2
    constant string unit = "kg"
end type
