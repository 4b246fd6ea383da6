// Its server vanishes instead of answering.
global type lost from nonvisualobject
end type

public function string connect_again ()
    connection link
    lost there
    string told
    int i
    link = create connection
    link.drivernameset("@DRIVER@")
    link.applicationnameset("@NAME@")
    for i = 1 to 2
        told += String(link.connecttoserver()) + " "
        told += String(link.createinstance(there)) + " "
    end for
    told += String(link.createinstance(there)) + " "
    told += String(link.disconnectserver())
    return told
end function
