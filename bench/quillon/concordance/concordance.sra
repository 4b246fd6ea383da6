// Which words of a text come how often; sorted as they are found.
global type concordance from application
end type

event open
    index words
    string text
    long i
    text = ("It was the best of times, it was the worst of times, it was the age of wisdom, " +
        "it was the age of foolishness, it was the epoch of belief, it was the epoch of incredulity, ")
    words = create index
    for i = 1 to 30000
        words.read(text + "page" + String(Mod(i * 7, 200)) + ".")
    end for
    MessageBox("", words.most())
end event
