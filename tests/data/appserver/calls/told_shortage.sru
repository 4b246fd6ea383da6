global type told_shortage from corbauserexception
    constant boolean has_text_field = true
    string text = "own words"
    long missing
end type
