global type page from internetresult
    string text
    long size
end type

public function int internetdata (blob data)
    size = Len(data)
    text = String(data, encodingutf8)
    if text = "fail" then size = 1 / (size - 4)
    return 1
end function
