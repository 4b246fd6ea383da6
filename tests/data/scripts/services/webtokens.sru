// Web tokens: what they hold, and what is no token. Their signatures are tested with other programs.
global type webtokens from nonvisualobject
end type

public function string part (string token, int number)
    coder text
    int i
    text = create coder
    for i = 2 to number
        token = Mid(token, Pos(token, ".") + 1)
    end for
    if Pos(token, ".") > 0 then token = Left(token, Pos(token, ".") - 1)
    return String(text.base64urldecode(token), encodingansi)
end function

public subroutine test_registered_claims ()
    jwtgenerator it
    string nothing = null
    it = create jwtgenerator
    it.getsubject()                                                 // => ""
    it.getexpiresat()                                               // => longlong 0
    it.setsubject("Jürgen ~"J~"")                                   // => integer 1
    it.setissuer("us")                                              // => integer 1
    it.setaudience("them")                                          // => integer 1
    it.setjwtid("7")                                                // => integer 1
    it.setexpiresat(4102444800)                                     // => integer 1
    it.setnotbefore(1)                                              // => integer 1
    it.setissueat(2)                                                // => integer 1
    IsNull(it.setsubject(nothing))                                  // => true
    it.getsubject()                                                 // => string Jürgen "J"
    it.getissuer()                                                  // => string us
    it.getaudience()                                                // => string them
    it.getjwtid()                                                   // => string 7
    it.getexpiresat()                                               // => longlong 4102444800
    it.getnotbefore()                                               // => longlong 1
    it.getissueat()                                                 // => longlong 2
    it.key = "secret"
    part(it.gettoken(), 1)                                          // => string {"alg":"HS256","typ":"JWT"}
    part(it.gettoken(1), 2)                                         // => string {"sub":"Jürgen \"J\"","iss":"us","aud":"them","jti":"7","exp":4102444800,"nbf":1,"iat":2}
end subroutine

public subroutine test_other_claims ()
    jwtgenerator it
    string nothing = null
    ulong large = 4102444800
    it = create jwtgenerator
    it.addclaim("name", "Ada")                                      // => integer 1
    it.addclaim("age", 36)                                          // => integer 1
    it.addclaim("admin", true)                                      // => integer 1
    it.addclaim("id", 5000000000)                                   // => integer 1
    it.addclaim("id", Integer(7))                                   // => integer 1
    it.addclaim("until", large)                                     // => integer 1
    it.addclaim("price", 1.5)                                       // => integer -1
    it.addclaim("price", Double("1.5"))                             // => integer -1
    it.addclaim('{"roles":["a","b"],"age":37,"far":9000000000}')    // => integer 1
    it.addclaim("[1]")                                              // => integer -1
    it.addclaim("no JSON")                                          // => integer -1
    IsNull(it.addclaim(nothing, 1))                                 // => true
    it.getclaimstring("name")                                       // => string Ada
    it.getclaimlong("age")                                          // => long 37
    it.getclaimboolean("admin")                                     // => true
    it.getclaimboolean(nothing)                                     // => false
    it.getclaimlong("name")                                         // => error 20118
    it.getclaimlong("far")                                          // => error 20118
    it.getclaimstring("missing")                                    // => error 20119
    it.removeclaim("admin")                                         // => integer 1
    it.removeclaim("admin")                                         // => integer -4
    it.getclaimboolean("admin")                                     // => error 20119
    it.key = "secret"
    part(it.gettoken(), 2)                                          // => string {"name":"Ada","age":37,"id":7,"until":4102444800,"roles":["a","b"],"far":9000000000}
end subroutine

public subroutine test_no_token_without_its_key ()
    jwtgenerator it
    it = create jwtgenerator
    it.gettoken()                                                   // => ""
    it.key = "no private key"
    it.algorithm = rs256
    it.gettoken()                                                   // => ""
end subroutine
