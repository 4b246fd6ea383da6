// What several programs have in common.
global type common from application
end type

event connectionbegin
    contextkeyword words
    string refused[]
    GetContextService("Keyword", words)
    words.GetContextKeywords("refused", refused)
    if userid = refused[1] then return noconnectprivilege
    return connectprivilege
end event
