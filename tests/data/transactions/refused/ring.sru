global type ring from nonvisualobject
    ring next
    transaction own
end type
