global type trees from application
end type

public function node grow (long depth)
    node made
    made = create node
    if depth > 0 then
        made.left = grow(depth - 1)
        made.right = grow(depth - 1)
    end if
    return made
end function

event open
    long total = 0, r, i
    for r = 1 to 100
        node tree = grow(13)
        for i = 1 to 3
            total += tree.size()
        end for
    end for
    MessageBox("", total)
end event

type node from nonvisualobject
    node left, right
end type

public function long size ()
    if not IsValid(left) then return 1
    return 1 + left.size() + right.size()
end function
