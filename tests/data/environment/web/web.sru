// The test's server answers with the request that it got, unless the path asks for something else.
global type web from nonvisualobject
    inet net
    page got
    constant string site = "http://127.0.0.1:@PORT@"
end type

on web.create
    call super::create
    GetContextService("Internet", net)
    got = create page
end on

private function boolean has (string part)
    return Pos(got.text, part) > 0
end function

public subroutine test_get ()
    string unknown = null
    net.GetURL(site + "/a b/ä%20?x=1&y=2", got)         // => integer 1
    Lower(Left(got.text, Pos(got.text, " HTTP") - 1))   // => get /a%20b/%c3%a4%20?x=1&y=2
    has("User-Agent: Orvant")                           // => boolean true
    net.GetURL(site + "/large", got)                    // => integer 1
    got.size                                            // => long 300000
    net.GetURL(site + "/moved", got)                    // => integer 1
    has("GET /here ")                                   // => boolean true
    net.GetURL(site + "/missing", got)                  // => integer 1
    net.GetURL(site + "/empty", got)                    // => integer -1
    net.GetURL(site + "/broken", got)                   // => integer -1
    net.GetURL(site + "/to-file", got)                  // => integer -1
    net.GetURL("file:///etc/passwd", got)               // => integer -1
    net.GetURL("no url", got)                           // => integer -2
    net.GetURL(unknown, got)                            // => null integer
    got.text                                            // => not here
    net.GetURL(site + "/fail", got)                     // => error 1
    net.GetURL(site, create internetresult)             // => integer -1
end subroutine

public subroutine test_post ()
    blob data = Blob("a=1", encodingutf8), nothing
    net.PostURL(site + "/form?id=7", data, "Content-Type: text/x~r~nX-One: 1~n~n", got)  // => integer 1
    has("POST /form?id=7 HTTP/1.0~r~n")                 // => boolean true
    has("~nContent-Type: text/x~r~nX-One: 1~r~n")       // => boolean true
    Right(got.text, 7)                                  // => "~r~n~r~na=1"
    net.PostURL("http://127.0.0.1:1/", nothing, "", @PORT@, got)  // => integer 1
    has("Content-Length: 0~r~n")                        // => boolean true
    has("Content-Type")                                 // => boolean false
    net.PostURL(site + "/broken", data, "", got)        // => integer -1
    net.PostURL(site + "/silent", data, "", got)        // => integer -6
    net.PostURL(site, data, "", 70000, got)             // => integer -6
    net.PostURL("https://127.0.0.1/", data, "", got)    // => integer -5
    net.PostURL("", data, "", got)                      // => integer -2
end subroutine
