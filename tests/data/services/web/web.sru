// The test's server answers with the request that it got, unless the path asks for something else.
global type web from nonvisualobject
    constant string site = "http://127.0.0.1:@PORT@"
end type

public subroutine test_http ()
    httpclient web
    string text = "old", nothing = null
    blob bytes
    web = create httpclient
    web.getresponsestatuscode()                                     // => long 0
    web.getresponsebody(text)                                       // => integer -1
    text                                                            // => ""
    web.setrequestheader("X-One", "1~r~nX-Two: 2")                  // => -1
    web.setrequestheader("X-One", "1")                              // => 1
    web.setrequestheader("x-one", "2")                              // => 1
    web.setrequestheader("X-ONE", "3", true)                        // => 1
    web.getrequestheaders()                                         // => "X-ONE: 3~r~n"
    web.sendrequest("PUT", site + "/a b", "ä", encodingansi)        // => 1
    web.getresponsebody(text, encodingansi)                         // => 1
    Left(text, 12) + Right(text, 5)                                 // => "PUT /a%20b H~r~n~r~nä"
    Pos(text, "X-ONE: 3") > 0                                       // => true
    web.getresponseheader("x-answer")                               // => yes
    web.getresponsestatustext()                                     // => Fine
    web.sendrequest("GET", site + "/missing")                       // => 1
    web.getresponsestatuscode()                                     // => 404
    web.sendrequest("GET", site + "/empty")                         // => 1
    text = "old"
    web.getresponsebody(text)                                       // => 1
    text                                                            // => ""
    web.sendrequest("GET", site + "/packed")                        // => 1
    web.getresponsebody(text)                                       // => 1
    web.setrequestheader("Accept-Encoding", "br")                   // => 1
    web.sendrequest("GET", site + "/packed")                        // => 1
    web.getresponsebody(bytes)                                      // => 1
    Len(bytes)                                                      // => 3
    web.getresponsebody(text)                                       // => -1
    Pos(web.getresponsestatustext(), "packed") > 0                  // => true
    web.sendrequest("GET", site + "/broken")                        // => -1
    web.getresponsestatustext() <> ""                               // => true
    web.sendrequest("GET", nothing)                                 // => null integer
    web.selector = 6
    web.sendrequest("GET", site)                                    // => error 20140
    web.postdatastart(site)                                         // => error 20140
    web.getresponsestatuscode()                                     // => 0
end subroutine

public subroutine test_pieces ()
    httpclient web
    string text
    blob part, all
    int i
    web = create httpclient
    web.postdata("early", 5)                                        // => integer -1
    web.postdataend()                                               // => -1
    web.postdatastart(site + "/up")                                 // => 1
    web.postdata("abcdef", 3)                                       // => 1
    web.postdata("def", 100000)                                     // => 1
    web.postdata(Blob("ghij", encodingansi), 2)                     // => 1
    web.postdataend()                                               // => 1
    web.readdata(part, 0)                                           // => -1
    while web.readdata(part, 7) = 1
        all = all + part
    end while
    text = String(all, encodingansi)
    Left(text, 9) + Right(text, 8)                                  // => POST /up abcdefgh
    Pos(text, "Content-Length: 8~r~n") > 0                          // => true
    web.readdata(part, 7)                                           // => 0
    Len(part)                                                       // => 0
end subroutine

public subroutine test_rest ()
    restclient web
    jsonpackage order
    string answer, nothing = null
    web = create restclient
    order = create jsonpackage
    order.setvaluestring("customer", "Ada")
    web.setoauthtoken("a~r~nb")                                     // => -1
    web.setoauthtoken("key")                                        // => 1
    web.sendpostrequest(site + "/orders", order.getjsonstring(), answer) // => integer 1
    Pos(answer, "Content-Type: application/json~r~n") > 0           // => true
    Pos(answer, "Authorization: Bearer key~r~n") > 0                // => true
    Right(answer, 18)                                               // => {"customer":"Ada"}
    web.submit(site + "/orders", answer, order)                     // => 1
    Right(answer, 18)                                               // => {"customer":"Ada"}
    web.getrequestheaders()                                         // => ""
    web.sendgetrequest(site + "/missing", answer)                   // => -1
    answer                                                          // => ""
    web.getresponsebody(answer)                                     // => 1
    answer                                                          // => not here
    web.setrequestheader("Accept-Encoding", "br")                   // => 1
    web.sendgetrequest(site + "/packed", answer)                    // => -1
    web.sendgetrequest(site + "/order", answer)                     // => 1
    order.loadstring(answer)                                        // => ""
    order.getvaluenumber("number")                                  // => double 7
    web.senddeleterequest(site + "/x", answer)                      // => 1
    Left(answer, 9)                                                 // => DELETE /x
    web.senddeleterequest(site + "/x", "[]", answer)                // => 1
    Right(answer, 2)                                                // => []
    web.sendrequest("patch", site, Blob("ab", encodingansi))        // => 1
    web.getresponsebody(answer)                                     // => 1
    Left(answer, 5) + Right(answer, 2)                              // => PATCHab
    Pos(answer, "Content-Type")                                     // => 0
    web.sendrequest("GET", nothing)                                 // => -2
    web.sendrequest(nothing, site)                                  // => -1
    web.sendrequest("GET", site, create tokenrequest)               // => -5
    web.getjwttoken(site + "/token", '{"user":"Ada"}', answer)      // => 1
    answer                                                          // => abc.def
    web.getjwttoken(site + "/plain", "", answer)                    // => 1
    answer                                                          // => ghi.jkl
    web.getjwttoken(site + "/missing", "", answer)                  // => -1
    answer                                                          // => ""
end subroutine

public subroutine test_gridlets ()
    restclient web
    datastore orders
    string text, rows
    web = create restclient
    orders = create datastore
    web.retrieve(orders, site + "/rows")                          // => long -1
    orders.gridletname = "orders"
    orders.InsertRow(0)
    web.retrieve(orders, site + "/missing")                         // => long -1
    web.retrieve(orders, site + "/order")                           // => long -1
    orders.RowCount()                                               // => long 1
    web.retrieve(orders, site + "/rows")                          // => long 2
    orders.GetItemString(1, "customer")                             // => Ada
    orders.ModifiedCount()                                          // => long 0
    web.retrieve(orders, site + "/wrong")                           // => long -1
    web.getresponsestatustext()                                     // => A value does not fit column id in row 1
    web.retrieve(orders, site + "/latin")                           // => long 1
    orders.GetItemString(1, "customer")                             // => Jér
    web.selector = 7
    web.retrieve(orders, site + "/rows")                            // => error 20140
    web.selector = 0
    web.retrieveone(orders, site + "/one")                          // => long 1
    orders.GetItemNumber(1, "id")                                   // => double 2
    web.submit(site + "/new", text, orders)                         // => integer 1
    rows = Mid(text, Pos(text, "~r~n~r~n") + 4)
    rows                                                            // => [{"id":2,"customer":"Ben"}]
    web.submit(site + "/new", text, orders, false)                  // => integer 1
    Mid(text, Pos(text, "~r~n~r~n") + 4) = orders.ExportJson(true)  // => boolean true
    web.submit(site + "/new", text, orders, mainrows, 1, 1, 2, 2)   // => integer 1
    Mid(text, Pos(text, "~r~n~r~n") + 4)                            // => [{"customer":"Ben"}]
    web.submit(site + "/new", text, orders, true, true)             // => integer 1
    Mid(text, Pos(text, "~r~n~r~n") + 4)                            // => []
    web.submit(site + "/missing", text, orders)                     // => integer -1
    text                                                            // => ""
    web.retrieve(orders, site + "/rows", '{"city":"Leeds"}')      // => long 2
end subroutine
