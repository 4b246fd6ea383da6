// Two windows that talk, of one program or of two.
global type talks from application
    ddetimeout = 60
end type

global shop open_shop

event open
    till its_till
    if commandline = "shop" then Open(open_shop)
    if commandline = "till" then
        Open(its_till)
        its_till.StartHotLink("apple", "shop", "prices")
    end if
end event

event systemerror
end event

public subroutine test_channels ()
    till it
    shop its_shop
    string text
    long channel, none
    Open(it)
    if not it.is_alone then Open(its_shop)
    it.OpenChannel("shop", "nothing")                     // => -1
    channel = it.OpenChannel("SHOP", "Prices")
    channel > 0                                           // => true
    it.log                                                // => ack 
    it.GetRemote("apple", text, channel)                  // => 1
    text                                                  // => 1.20
    it.GetRemote("pear", text, channel, Handle(it), true)            // => 1
    text                                                  // => none of pear
    GetRemote("apple", text, channel, Handle(it))         // => 1
    it.GetRemote("silence", text, channel)                // => -2
    it.GetRemote("refusal", text, channel)                // => -2
    text                                                  // => 1.20
    it.SetRemote("apple", "1.30", channel)                // => 1
    it.SetRemote("refusal", "0", channel)                 // => -2
    it.GetRemote("apple", text, channel)                  // => 1
    text                                                  // => 1.30
    it.SetRemote("apple", "1.20", channel)                // => 1
    it.ExecRemote("tell shop", channel)                   // => 1
    it.ExecRemote("refusal", channel)                     // => -2
    it.GetRemote("told", text, channel)                   // => 1
    text                                                  // => shop/Prices/told SHOP:tell shop SHOP:refusal 
    SetNull(none)
    it.CloseChannel(none)                                 // => null integer
    it.CloseChannel(channel)                              // => 1
    it.GetRemote("apple", text, channel) < 0              // => true
    it.CloseChannel(channel)                              // => -3
    it.GetRemote("apple", text, 65535)                    // => -1
    it.log                                                // => ack 
    Close(it)
    if IsValid(its_shop) then Close(its_shop)
end subroutine

public subroutine test_calls_by_name ()
    till it
    shop its_shop
    string text
    Open(it)
    if not it.is_alone then Open(its_shop)
    it.GetRemote("apple", text, "shop", "prices")         // => 1
    text                                                  // => 1.20
    it.GetRemote("apple", text, "shop", "colours")        // => -1
    it.SetRemote("apple", "1.20", "shop", "prices")       // => 1
    it.SetRemote("refusal", "1.20", "shop", "prices")     // => -2
    it.ExecRemote("tell shop", "shop", "prices")          // => 1
    it.ExecRemote("refusal", "shop", "prices")            // => -2
    it.log                                                // => ack ack ack ack ack 
    it.GetRemote("back", text, "shop", "prices")          // => 1
    text                                                  // => the till says yes
    it.GetRemote("large", text, "shop", "prices")         // => 1
    Len(text)                                             // => 10000000
    it.SetRemote("length", text, "shop", "prices")        // => 1
    it.GetRemote("length", text, "shop", "prices")        // => 1
    text                                                  // => 10000000
    Close(it)
    if IsValid(its_shop) then Close(its_shop)
end subroutine

public subroutine test_links ()
    till it
    shop its_shop
    string text
    long channel
    Open(it)
    if not it.is_alone then Open(its_shop)
    it.StopHotLink("apple", "shop", "prices")             // => -1
    it.StartHotLink("apple", "shop", "colours")           // => -1
    it.StartHotLink("refusal", "shop", "prices")          // => -2
    it.StartHotLink("apple", "shop", "prices")            // => 1
    it.StartHotLink("Apple", "shop", "Prices")            // => -1
    it.StartHotLink("refusal", "shop", "prices")          // => -2
    it.StartHotLink("pear", "shop", "prices")             // => 1
    channel = it.OpenChannel("shop", "prices")
    it.CloseChannel(channel)                              // => 1
    it.CloseChannel(channel)                              // => -3
    it.log = ""
    it.ExecRemote("change apple", "shop", "prices")       // => 1
    it.ExecRemote("change plum", "shop", "prices")        // => -2
    it.settle()
    it.log                                                // => ack shop/prices/apple=changed ack 
    it.StopHotLink("apple", "shop", "prices")             // => 1
    it.log = ""
    it.ExecRemote("change apple", "shop", "prices")       // => -2
    it.ExecRemote("change pear", "shop", "prices")        // => 1
    it.settle()
    it.log                                                // => ack ack shop/prices/pear=changed 
    channel = it.OpenChannel("shop", "prices")
    it.StopHotLink("pear", "shop", "prices")              // => 1
    it.StopHotLink("pear", "shop", "prices")              // => -1
    it.GetRemote("apple", text, channel)                  // => 1
    it.CloseChannel(channel)                              // => 1
    it.GetRemote("apple", text, channel) < 0              // => true
    Close(it)
    if IsValid(its_shop) then Close(its_shop)
end subroutine

public subroutine test_ends ()
    till it
    shop its_shop
    string text
    long channel
    Open(it)
    if not it.is_alone then Open(its_shop)
    it.StartHotLink("apple", "shop", "prices")            // => 1
    it.log = ""
    it.ExecRemote("stop", "shop", "prices")               // => 1
    it.settle()
    it.log                                                // => ack left 
    it.StopHotLink("apple", "shop", "prices")             // => -1
    it.OpenChannel("shop", "prices")                      // => -1
    it.GetRemote("more", text, "shop", "again")           // => 1
    channel = it.OpenChannel("shop", "again")
    it.log = ""
    it.ExecRemote("close", channel)                       // => 1
    it.log                                                // => left 
    it.GetRemote("apple", text, channel) < 0              // => true
    Close(it)
end subroutine

public subroutine test_outside_of_events ()
    string text
    GetDataDDE(text)                                      // => -1
    GetCommandDDE(text)                                   // => -1
    RespondRemote(true)                                   // => -1
    SetDataDDE("text")                                    // => -1
    OpenChannel("shop", "prices")                         // => -1
end subroutine

// Asks the shop for an item, and gets no answer in time, or none at all.
public function string ask_in_vain (string item, int seconds)
    till it
    string text
    long channel
    boolean has_failed
    Open(it)
    ddetimeout = 60
    channel = it.OpenChannel("shop", "prices")
    ddetimeout = seconds
    has_failed = it.GetRemote(item, text, channel) < 0
    text = it.log + String(has_failed)
    Close(it)
    return text
end function

public function string silence ()
    return ask_in_vain("forever", 1)
end function

// The script that gets the value fails.
public function long failure ()
    till it
    long result
    Open(it)
    result = it.SetRemote("failure", "0", "shop", "prices")
    Close(it)
    return result
end function

public function string loss ()
    return ask_in_vain("death", 60)
end function

// The shop is busy, and answers the first questions when the till doesn't wait for them any more. The last
// ones come in time.
public function string lateness ()
    till it
    string text
    long channel, results[], i
    Open(it)
    channel = it.OpenChannel("shop", "prices")
    ddetimeout = 1
    results[1] = it.GetRemote("pause", text, channel)
    results[2] = it.CloseChannel(channel)
    results[3] = it.OpenChannel("shop", "prices")
    ddetimeout = 60
    results[4] = it.GetRemote("apple", text, "shop", "prices")
    // It has ended with the answer, so nothing is left of the others.
    results[5] = it.GetRemote("apple", text, channel)
    Close(it)
    for i = 1 to 5
        text += " " + String(results[i])
    end for
    return text
end function

// What the shop is told of its clients, until it is so much.
public function string clients_until (string told)
    int tries
    if not IsValid(open_shop) then Open(open_shop)
    while open_shop.told <> told and tries < 1000
        Sleep(0.02)
        Yield()
        tries++
    end while
    return open_shop.told
end function

public function string serve ()
    return clients_until("")
end function

public function string link ()
    return clients_until("linked ")
end function

public function string lost_client ()
    return clients_until("linked left ")
end function
