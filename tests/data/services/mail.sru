// Sends and reads mail, between what Python does with the same box.
global type mail from nonvisualobject
    mailsession post
end type

public subroutine log_on ()
    string first
    post = create mailsession
    post.mailgetmessage() = mailfailure                  // => true
    IsNull(post.mailhandle())                            // => true
    post.maillogon("work", "wrong") = maillogonrefused   // => true
    post.maillogon("nobody", "secret") = mailfailure     // => true
    post.maillogon("work", "secret") = mailsuccess       // => true
    first = String(post.mailhandle())
    post.maillogon("", "wrong") = maillogonrefused       // => true
    String(post.mailhandle()) = first                    // => true
    post.maillogon("", "secret", mailnewsession) = mailsuccess   // => true
    String(post.mailhandle()) <> first                   // => true
    post.mailgetmessage() = mailnomoremessages           // => true
    UpperBound(post.messageids)                          // => long 0
end subroutine

public subroutine send ()
    mailmessage letter
    int file = FileOpen("prices.txt", filestream, filewrite, fileshared, filereplace)
    FileWriteEx(file, Blob("1,50 €", encodingutf8))
    FileClose(file)
    letter.subject = "Grüße, привет, 你好"
    letter.notetext = "Första raden~n第二行"
    letter.recipients[1].name = "Bert"
    letter.recipients[1].address = "bert@example.org"
    letter.recipients[2].name = "Dora Ek"                // her card has the address
    letter.recipients[2].kind = mailbcc
    letter.attachments[1].pathname = "prices.txt"
    letter.attachments[2].pathname = "prices.txt"
    letter.attachments[2].filename = "priser på svenska.txt"
    post.mailsend(letter) = mailsuccess                  // => true

    letter.recipients[3].name = "Nobody I know"
    post.mailsend(letter) = mailunknownrecipient         // => true
    letter.recipients[3].address = "stranger@example.org"
    post.mailsend(letter) = mailunknownrecipient         // => true
    letter.recipients[3].address = "carl@example.org"
    letter.attachments[1].pathname = "missing.txt"
    post.mailsend(letter) = mailattachmentnotfound       // => true
end subroutine

private function string find_message (string subject)
    mailmessage each
    long i
    for i = 1 to UpperBound(post.messageids)
        post.mailreadmessage(post.messageids[i], each, mailenvelopeonly, false)
        if each.subject = subject then return post.messageids[i]
    end for
    return ""
end function

public subroutine read ()
    mailmessage found
    string id
    post.mailgetmessage(true) = mailsuccess              // => true
    UpperBound(post.messageids)                          // => long 3
    id = find_message("two")
    post.mailreadmessage(id, found, maileverything, false) = mailsuccess   // => true
    found.unread                                         // => true
    found.sent                                           // => false
    found.datereceived                                   // => 2026/03/05 14:07
    found.notetext                                       // => text of two
    UpperBound(found.recipients)                         // => long 3
    found.recipients[1].kind = mailoriginator            // => true
    found.recipients[1].address                          // => olga@example.org
    found.recipients[2].name                             // => anna@example.org
    found.recipients[3].kind = mailcc                    // => true
    found.attachments[1].filename                        // => two.bin
    FileLength64(found.attachments[1].pathname)          // => longlong 3

    post.mailreadmessage(id, found, mailbodyasfile, true) = mailsuccess    // => true
    found.notetext                                       // => ""
    UpperBound(found.attachments)                        // => long 2
    post.mailgetmessage(true) = mailsuccess              // => true
    UpperBound(post.messageids)                          // => long 2

    post.mailreadmessage(id, found, mailenvelopeonly, false) = mailsuccess // => true
    found.subject = "zwei"
    post.mailsavemessage(id, found) = mailsuccess        // => true
    post.mailgetmessage() = mailsuccess                  // => true
    find_message("two")                                  // => ""
    post.maildeletemessage(find_message("one")) = mailsuccess              // => true
    post.maildeletemessage("1.1") = mailfailure          // => true
    post.mailreadmessage("1.1", found, maileverything, false) = mailfailure // => true

    mailmessage draft
    draft.subject = "an order"
    draft.messagetype = "orders"
    post.mailsavemessage("", draft) = mailsuccess        // => true
    post.mailgetmessage("orders") = mailsuccess          // => true
    UpperBound(post.messageids)                          // => long 1
    post.mailreadmessage(post.messageids[1], found, maileverything, false) = mailsuccess // => true
    found.recipients[1].kind = mailoriginator            // => true
    found.recipients[1].address                          // => ""
    post.mailgetmessage("others", false) = mailnomoremessages              // => true
end subroutine

public subroutine find_people ()
    mailrecipient who
    string name = "dora"
    post.mailresolverecipient(name) = mailsuccess        // => true
    name                                                 // => Dora Ek
    who.name = "Ek, Dora"
    post.mailresolverecipient(who) = mailsuccess         // => true
    who.address                                          // => dora@example.org
    String(who.entryid, encodingutf8)                    // => card-of-dora
    name = "löf"
    post.mailresolverecipient(name) = mailsuccess        // => true
    name                                                 // => Åsa Löfgren
    name = "zacharias"
    post.mailresolverecipient(name) = mailfailure        // => true
    name                                                 // => zacharias
end subroutine

// With it go the files of messages that were read.
public subroutine end_session ()
    mailmessage found
    string path, nothing
    SetNull(nothing)
    IsNull(post.maildeletemessage(nothing))              // => true
    post.mailgetmessage() = mailsuccess                  // => true
    post.mailreadmessage(find_message("three"), found, maileverything, false) = mailsuccess // => true
    path = found.attachments[1].pathname
    FileExists(path)                                     // => true
    post.maillogoff() = mailsuccess                      // => true
    FileExists(path)                                     // => false
    post.maillogoff() = mailfailure                      // => true
    IsNull(post.mailhandle())                            // => true
    post.mailsend(found) = mailfailure                   // => true

    post.maillogon("", "secret") = mailsuccess           // => true
    post.mailgetmessage() = mailsuccess                  // => true
    post.mailreadmessage(find_message("three"), found, maileverything, false) = mailsuccess // => true
    path = found.attachments[1].pathname
    destroy post
    FileExists(path)                                     // => false
end subroutine
