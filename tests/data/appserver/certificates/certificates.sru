// A client of a server whose certificate nobody has signed.
global type certificates from nonvisualobject
    sslserviceprovider provider
end type

private function long log_in ()
    connection link = create connection
    link.drivernameset("AppServer")
    link.locationnameset("iiops://@LOCATION@")
    link.applicationnameset("shop")
    link.useridset("ada")
    link.passwordset("secret")
    return link.connecttoserver()
end function

// The own certificate is not set yet, but asked for.
public subroutine test_trust ()
    provider = create sslserviceprovider
    log_in() // => 57
    provider.setglobalproperty("callbackImpl", "silent_judge") // => 0
    log_in() // => 57
    provider.setglobalproperty("callbackImpl", "judge") // => 0
    provider.setglobalproperty("userData", "another") // => 0
    log_in() // => 57
    provider.setglobalproperty("callbackImpl", "judge") // => 0
    log_in() // => 0
end subroutine

public subroutine test_properties ()
    string values[]
    provider.setglobalproperty("colour", "green") // => -1
    provider.setglobalproperty(null, "green") // => null long
    provider.setglobalproperty("certificate", "/missing.pem") // => -3
    provider.getglobalproperty("certificate", values) // => -3
    provider.setglobalproperty("callbackImpl", "certificates") // => -3
    provider.setglobalproperty("pin", "secret") // => 0
    provider.getglobalproperty("pin", values) // => -1
    provider.setglobalproperty("certificate", "@OWN@") // => 0
    provider.getglobalproperty("certificate", values) // => 0
    values[1] // => "@OWN@"
end subroutine
