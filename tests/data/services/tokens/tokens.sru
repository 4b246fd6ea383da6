// Tokens from a server of OAuth, and what they open.
global type tokens from nonvisualobject
    restclient web
    tokenrequest wanted
    constant string site = "http://127.0.0.1:@PORT@"
end type

private subroutine ask (string grant)
    wanted = create tokenrequest
    wanted.url = site + "/token"
    wanted.clientid = "shöp"
    wanted.clientsecret = "s:cret & more"
    wanted.granttype = grant
end subroutine

private function string orders ()
    string token, answer
    web = create restclient
    if web.getoauthtoken(wanted, token) <> 1 then return web.getresponsestatustext()
    web.setoauthtoken(token)
    web.sendgetrequest(site + "/orders", answer)
    return answer
end function

public subroutine test_grants ()
    ask("client_credentials")
    orders()                                                        // => three orders
    wanted.clientsecret = "wrong"
    orders()                                                        // => Unauthorized
    wanted.clientsecret = ""
    wanted.appendparam("client_secret", "s:cret%20%26%20more")      // => integer 1
    orders()                                                        // => three orders
    ask("password")
    wanted.username = "Ada"
    wanted.password = "pässword=1"
    wanted.scope = "read write"
    orders()                                                        // => three orders
    ask("authorization_code")
    wanted.appendparam("code", "the%20code")
    wanted.appendparam("redirect_uri", "http%3A%2F%2Flocalhost%2Fback")
    orders()                                                        // => three orders
    wanted.clearparams()
    orders()                                                        // => Bad Request
end subroutine

public subroutine test_client ()
    oauthclient client
    tokenresponse token
    oauthrequest request
    resourceresponse answer
    string code, description, uri, state, text
    blob bytes
    client = create oauthclient
    token = create tokenresponse
    ask("password")
    wanted.username = "Ada"
    client.accesstoken(wanted, token)                               // => long 1
    token.getstatuscode()                                           // => long 400
    token.gettokenerror(code, description, uri, state)              // => integer 1
    code                                                            // => invalid_request
    description <> ""                                               // => true
    wanted.password = "pässword=1"
    client.accesstoken(wanted, token)                               // => long 1
    token.getstatuscode()                                           // => 200
    token.gettokentype()                                            // => Bearer
    token.getexpiresin()                                            // => long 3600
    token.errorcode                                                 // => ""
    token.getheader("content-type")                                 // => application/json
    wanted.granttype = "refresh_token"
    wanted.refreshtoken = token.getrefreshtoken()
    client.accesstoken(wanted, token)                               // => 1
    request = create oauthrequest
    answer = create resourceresponse
    request.url = site + "/orders"
    client.resource(request, answer)                                // => 1
    answer.getstatuscode()                                          // => 401
    request.setaccesstoken(token.getaccesstoken())                  // => 1
    client.resource(request, answer)                                // => 1
    answer.getbody(text)                                            // => integer 1
    text                                                            // => three orders
    answer.getbody(bytes)                                           // => 1
    Len(bytes)                                                      // => 12
    request.url = "http://127.0.0.1:1"
    client.resource(request, answer)                                // => -1
    answer.getbody(text)                                            // => -1
    text + answer.getstatustext()                                   // => ""
    wanted.url = ""
    client.accesstoken(wanted, token)                               // => -1
    wanted.url = site
    wanted.selector = 4
    client.accesstoken(wanted, token)                               // => error 20140
end subroutine

public subroutine test_requests_without_sending ()
    oauthrequest request
    string text = "old"
    blob bytes
    request = create oauthrequest
    request.setheader("X-One", "1~r~nX-Two: 2")                     // => -1
    request.setheader("X-One", "1")                                 // => 1
    request.getheader("x-one")                                      // => 1
    request.getbody(text)                                           // => 1
    text                                                            // => ""
    request.setbody("ä", encodingutf16be)                           // => 1
    request.getbody(bytes)                                          // => 1
    Len(bytes)                                                      // => 2
    request.getbody(text, encodingutf16be)                          // => 1
    text                                                            // => ä
end subroutine
