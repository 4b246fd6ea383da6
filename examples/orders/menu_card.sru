// Made by clients, and run by the server.
global type menu_card from nonvisualobject
end type

public function decimal{2} price (string dish, long count)
    if dish = "tea" then return 2.5 * count
    return 10 * count
end function
