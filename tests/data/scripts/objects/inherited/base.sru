global type base from nonvisualobject
    item held
    spot place
end type

protected function long for_heirs ()
    return 2
end function

private function long for_nobody ()
    return 3
end function

public function long measure (readonly string text, ...)
    return Len(text)
end function
