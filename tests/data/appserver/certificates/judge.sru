// Knows the server by its name, and who calls it.
global type judge from sslcallback
end type

private function string name_of (corbaobject peer)
    shown_certificate shown
    if peer.narrow(shown, "RbxSecurity/SSLSessionInfo") <> 0 then return ""
    return shown.subject()
end function

public function long trustverify (corbaobject peer, long reason)
    if name_of(peer) = "/CN=shop" and reason = 18 then return 1
    return 0
end function

public function string getcredentialattribute (corbaobject peer, long attribute, string signers[])
    if name_of(peer) = "/CN=shop" and attribute = 1 and signers[1] = "/CN=shop" then return "@FOLDER@"
    return ""
end function

public function string getcertificatelabel (corbaobject peer, string labels[])
    if UpperBound(labels) = 2 then return labels[2]
    return ""
end function

public function string getpin (corbaobject peer, boolean again)
    if again then return "secret"
    return "guess"
end function
