global type shop_app from application
end type

global string shop_user, shop_password
global orders shop_partner
global transaction shop_books
global boolean shop_lingers

event connectionbegin
    long zero = 0
    shop_user = userid
    shop_password = password
    if userid = "thief" then return noconnectprivilege
    if userid = "broken" then zero = 1 / zero
    if userid = "root" then return connectwithadminprivilege
    return connectprivilege
end event

event connectionend
    int file
    long start = Cpu()
    while shop_lingers and Cpu() < start + 100
        Yield()
    end while
    if IsValid(shop_partner) then shop_partner.count()
    file = FileOpen("ended", fileline, filewrite, fileshared, fileappend, encodingutf8)
    FileWrite(file, userid)
    FileClose(file)
end event
