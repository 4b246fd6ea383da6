// Buys a book, and ends in the way that its command line names. It has no class of the server's.
global type buyer from application
end type

global connection shop
global nonvisualobject books

event open
    int zero
    shop = create connection
    shop.drivernameset("@DRIVER@")
    shop.applicationnameset("@NAME@")
    shop.connecttoserver()
    shop.createinstance(books, "orders")
    books.dynamic book()
    if CommandParm() = "leaves" then return
    if CommandParm() = "later" then
        this.post fail_later()
        return
    end if
    if CommandParm() = "stays" then this.post buy_more()
    zero = 1 / zero
end event

@SYSTEMERROR@

public subroutine fail_later ()
    int zero
    books.dynamic book_another()
    zero = 1 / zero
end subroutine

public subroutine buy_more ()
    books.dynamic book_another()
end subroutine
