global type player from nonvisualobject
    string name
    double rating
    long games
    player before, after
end type
