global type stone from nonvisualobject
    boolean is_loose
end type

on stone.destroy
    long zero = 0
    if is_loose then zero = 1 / zero
    MessageBox("gone", "")
end on
