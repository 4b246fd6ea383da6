// Knows the server by its name.
global type judge from sslcallback
end type

public function long trustverify (corbaobject peer, long reason)
    shown_certificate shown
    if peer.narrow(shown, "RbxSecurity/SSLSessionInfo") <> 0 then return 0
    if shown.subject() = "/CN=shop" and reason = 18 then return 1
    return 0
end function
