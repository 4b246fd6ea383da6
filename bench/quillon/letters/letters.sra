global type letters from application
end type

public function string replace_all (string text, string sought, string by)
    long at
    at = Pos(text, sought)
    while at > 0
        text = Left(text, at - 1) + by + Mid(text, at + Len(sought))
        at = Pos(text, sought, at + Len(by))
    end while
    return text
end function

event open
    string letter, template
    long i, total = 0
    template = "Dear {name},~r~nyour order {order} of {date} has been sent to {city}.~r~nGoodbye, {name}."
    for i = 1 to 60000
        letter = replace_all(template, "{name}", "Customer " + String(i))
        letter = replace_all(letter, "{order}", String(i * 7))
        letter = replace_all(letter, "{date}", "2024-03-01")
        letter = replace_all(letter, "{city}", "Berlin")
        total += Len(letter)
    end for
    MessageBox("", String(total))
end event
