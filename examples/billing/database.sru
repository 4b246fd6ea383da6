// A transaction that throws its failures, so that no statement needs a look at its status.
global type database from transaction
end type

event dberror
    database_problem problem = create database_problem
    problem.text = sqlerrortext
    throw problem
end event

// The words are the connect text, and for a server its database, its name and the user.
public subroutine connect_to (string words)
    connecttext = take_word(words)
    connecttext1 = take_word(words)
    connecttext2 = take_word(words)
    logintext1 = take_word(words)
    if connecttext = "" then connecttext = "billing.db"
    connect using this;
end subroutine

private function string take_word (ref string words)
    long blank = Pos(words + " ", " ")
    string word = Left(words, blank - 1)
    words = Mid(words, blank + 1)
    return word
end function
