global type secured from nonvisualobject
end type

// The text of the error that the function of this number raises.
private function string refusal (long number)
    string text
    mailsession post
    mailmessage letter
    mailrecipient who
    webbrowser page
    qxsync copier
    post = create mailsession
    page = create webbrowser
    copier = create qxsync
    try
        case number
            when 1
                Post(65535, 0, 0, 0)
            when 2
                Send(65535, 0, 0, 0)
            when 3
                Run("touch made")
            when 4
                DoScript("", text)
            when 5
                LibraryCreate("made")
            when 6
                LibraryDelete("there.ovl")
            when 7
                LibraryDirectory("there.ovl", dirall)
            when 8
                LibraryDirectoryEx("there.ovl", dirall)
            when 9
                ListAnsiLibraryEntries("there.ovl", dirall)
            when 10
                LibraryExport("there.ovl", "x", exportwindow)
            when 11
                LibraryImport("there.ovl", "x", importgridlet, "", text)
            when 12
                SetLibraryList("there.ovl")
            when 13
                AddToLibraryList("there.ovl")
            when 14
                GetFileOpenName("", text, text)
            when 15
                GetFileSaveName("", text, text)
            when 16
                GetFolder("", text)
            when 17
                PrintOpen("made")
            when 18
                Print(1, "made")
            when 19
                PrintSend(1, "made")
            when 20
                PrintSetPrinter("made")
            when 21
                StartServerDDE("a", "b")
            when 22
                StopServerDDE("a", "b")
            when 23
                CloseChannel(1)
            when 24
                ExecRemote("", 1)
            when 25
                GetRemote("", text, 1)
            when 26
                SetRemote("", "", 1)
            when 27
                StartHotLink("", "", "")
            when 28
                GetDataDDE(text)
            when 29
                GetDataDDEOrigin(text, text, text)
            when 30
                SetDataDDE("")
            when 31
                post.maillogon()
            when 32
                post.maillogoff()
            when 33
                post.mailhandle()
            when 34
                post.mailgetmessage()
            when 35
                post.mailreadmessage("1", letter, maileverything, false)
            when 36
                post.mailsavemessage("1", letter)
            when 37
                post.maildeletemessage("1")
            when 38
                post.mailsend()
            when 39
                post.mailaddress()
            when 40
                post.mailrecipientdetails(who)
            when 41
                post.mailresolverecipient(who)
            when 42
                page.PrintAsPDF("made")
            when 43
                copier.sync("touch made")
            when 44
                copier.newqxpass("made")
            when 45
                copier.getsyncreg()
            when 46
                copier.setsyncreg()
            when 47
                copier.getobjectrevisionfromregistry()
        end case
    catch (runtimeerror e)
        if e.number = 69 then return Mid(e.text, 10, Pos(e.text, " cannot be called from a secured") - 10)
    end try
    return "allowed"
end function

public subroutine test_refusals ()
    string names
    long i
    for i = 1 to 13
        names += refusal(i) + ","
    end for
    names  // => Post,Send,Run,DoScript,LibraryCreate,LibraryDelete,LibraryDirectory,LibraryDirectory,LibraryDirectory,LibraryExport,LibraryImport,SetLibraryList,AddToLibraryList ,
    names = ""
    for i = 14 to 30
        names += refusal(i) + ","
    end for
    names  // => GetFileOpenName,GetFileSaveName,GetFolder,PrintOpen,Print,PrintSend,SetPrinter,StartServerDDE,StopServerDDE,CloseChannel,ExecRemote,GetRemote,SetRemote,StartHotLink,GetDataDDE,GetDataDDEOrigin,SetDataDDE,
    names = ""
    for i = 31 to 41
        names += refusal(i) + ","
    end for
    names  // => mailLogon,mailLogoff,mailHandle,mailGetMessage,mailReadMessage,mailSaveMessage,mailDeleteMessage,mailSend,mailAddress,mailRecipientDetails,mailResolveRecipient,
    names = ""
    for i = 42 to 47
        names += refusal(i) + ","
    end for
    names  // => PrintAsPDF,Sync,NewQxpass,GetSyncReg,SetSyncReg,GetObjectRevisionFromRegistry,
    Pos(GetLibraryList(), "there")     // => 0
    GetOVLBinaryType("there.ovl")      // => integer 2
end subroutine

public subroutine test_the_internet_is_withheld ()
    inet web
    GetContextService("Internet", web) // => integer 0
    web = create inet
    web.GetURL("no url", create internetresult)  // => integer -1
end subroutine
