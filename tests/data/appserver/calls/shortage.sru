global type shortage from corbauserexception
    string text = "own words"
    long missing
end type
