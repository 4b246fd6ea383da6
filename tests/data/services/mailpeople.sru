// What asks the user: logging on, the address book, the mail program of the desktop.
global type mailpeople from nonvisualobject
    mailsession post
end type

public function mailreturncode log_on ()
    post = create mailsession
    return post.maillogon()
end function

public subroutine log_on_for_sending ()
    post = create mailsession
    post.maillogon("home", "secret") = mailsuccess       // => true
end subroutine

public subroutine add_person ()
    mailrecipient who
    who.name = "Änna Berg"
    post.mailrecipientdetails(who, true) = mailsuccess   // => true
    post.mailrecipientdetails(who, true) = mailcancelled // => true
    who.name = "änna"
    post.mailresolverecipient(who) = mailsuccess         // => true
    who.address                                          // => anna@example.org
    post.mailrecipientdetails(who) = mailsuccess         // => true
end subroutine

// Who has written is known by the address.
public subroutine rename_person ()
    mailrecipient who
    who.address = "anna@example.org"
    post.mailrecipientdetails(who, true) = mailsuccess   // => true
end subroutine

private function string resolve (string name)
    mailrecipient who
    who.name = name
    if post.mailresolverecipient(who) <> mailsuccess then return "-"
    return who.name + " " + who.address
end function

public function string resolve_nils ()
    return resolve("nils")
end function

public function string resolve_ek ()
    return resolve("ek")
end function

public function string choose_recipients ()
    mailmessage letter
    string all
    long i
    letter.recipients[1].name = "Bert"
    letter.recipients[1].kind = mailcc
    letter.subject = "kept"
    if post.mailaddress(letter) <> mailsuccess then return "-"
    for i = 1 to UpperBound(letter.recipients)
        if letter.recipients[i].kind = mailto then all += "to "
        all += letter.recipients[i].name + ", "
    end for
    return all + letter.subject
end function

public function mailreturncode look_around ()
    return post.mailaddress()
end function

public function mailreturncode compose ()
    mailmessage letter
    letter.subject = "Grüße & more"
    letter.notetext = "one~ntwo"
    letter.recipients[1].address = "bert@example.org"
    letter.recipients[2].address = "dora@example.org"
    letter.recipients[2].kind = mailcc
    letter.attachments[1].pathname = "mailer"
    return post.mailsend(letter)
end function

public function mailreturncode compose_nothing ()
    return post.mailsend()
end function
