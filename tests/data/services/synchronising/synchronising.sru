global type synchronising from nonvisualobject
    copier it
end type

public function string run (string command)
    it.told = ""
    it.result = it.sync(command)
    return String(it.result) + ":" + it.told
end function

event constructor
    it = create copier
end event

public subroutine test_messages ()
    run("say exit0")                                 // => "1:plain;1 one;customers,reading;7 -8;26;half;done;"
    run("long")                                      // => "1:4096;"
    run("wide")                                      // => "1:127,255;"
    run("exit1")                                     // => "-1:"
    run("exit3")                                     // => "3:"
    run("die")                                       // => "-1:"
    run("overflow die")                              // => "32767:end 65537;"
    run("leave")                                     // => "1:gone;"
end subroutine

public subroutine test_errors ()
    run("error exit2")                               // => "2:error no such table;"
    it.errortext                                     // => "no such table"
    run("complain exit2")                            // => "2:"
    it.errortext                                     // => "disk full"
    run("complain die")                              // => "-1:"
    it.errortext                                     // => "disk full"
    run("exit0")                                     // => "1:"
    it.errortext                                     // => ""
end subroutine

public subroutine test_runs_again ()
    it.does = "tell"
    run("again")                                     // => "1:run;end 5;run;end 0;"
    it.does = "cancel"
    run("end wait")                                  // => "5:end 5;"
    it.does = ""
end subroutine

public subroutine test_cancelled ()
    it.does = "cancel"
    run("say wait")                                  // => "-1:plain;"
    it.does = ""
    it.cancel()                                      // => -1
end subroutine

// What its events fail with ends the run, or keeps it from beginning.
public subroutine test_failing_events ()
    it.programlevel = 10
    it.does = "fail"
    it.told = ""
    it.sync("say")                                   // => error 1
    it.told                                          // => ""
    it.does = "fail at end"
    it.sync("end")                                   // => error 1
    it.told                                          // => "end 5;"
    it.does = ""
    it.programlevel = 0
end subroutine

public subroutine test_made_anew_by_its_event ()
    it.does = "make anew"
    run("say")                                       // => "1:plain;1 one;customers,reading;7 -8;26;half;done;"
    it.does = ""
end subroutine

public subroutine test_secrets_are_on_no_command_line ()
    it.password = "old word"
    it.text7 = "a ~"b~" c"
    it.value1 = 3
    it.getcmdstring() = '"--text7=a \"b\" c" --value1=3'    // => true
    run(it.getcmdstring()) = '1:--text7=a "b" c;--value1=3;'    // => true
    it.newqxpass("")                                 // => -1
    it.errortext                                     // => "New password string argument is required."
    it.newqxpass("new")                              // => 1
    it.password                                      // => "new"
end subroutine

public subroutine test_settings ()
    copier other
    SetNull(it.syncregistrykey)
    it.getsyncreg()                                  // => -1
    it.errortext                                     // => "SyncRegistryKey is NULL.  Required property."
    it.syncregistrykey = "HKEY_CURRENT_USER\Software\Sync"
    it.text3 = "main"
    it.value2 = -4
    it.setsyncreg()                                  // => 1
    other = create copier
    other.syncregistrykey = it.syncregistrykey
    other.getsyncreg()                               // => 1
    other.text3 + String(other.value2)               // => "main-4"
    IsNull(other.password)                           // => false
    other.password                                   // => ""
    other.getobjectrevisionfromregistry()            // => -1
    // Numbers that stand for none.
    RegistrySet(it.syncregistrykey, "value2", registrynumber, 4294967295)
    RegistrySet(it.syncregistrykey, "programlevel", registrynumber, 0)
    other.programlevel = 11
    other.getsyncreg()                               // => 1
    String(other.value2) + " " + String(other.programlevel)    // => "-4 11"
    // As others write them.
    RegistrySet(it.syncregistrykey, "value1", "5")
    RegistrySet(it.syncregistrykey, "text5", registrynumber, 7)
    other.getsyncreg()                               // => 1
    String(other.value1) + " " + other.text5         // => "5 7"
end subroutine

// The base class does nothing, and that of the embedded database keeps settings alone.
public subroutine test_classes ()
    syncbase base
    vksync embedded
    syncparm given
    base = create syncbase
    embedded = create vksync
    given.text3 = "main"
    given.text6 = "six"
    given.text22 = "far"
    SetNull(given.password)
    base.setparm(given) + base.sync("say") + base.getsyncreg()    // => -300
    embedded.password = "old"
    embedded.setparm(given)                          // => 1
    embedded.text3 + embedded.text6 + embedded.password           // => "mainsixold"
    embedded.sync("say") + embedded.cancel()         // => -200
    embedded.syncregistrykey = "HKEY_CURRENT_USER\Software\Embedded"
    embedded.setsyncreg()                            // => 1
    embedded.text3 = ""
    embedded.getsyncreg()                            // => 1
    embedded.text3                                   // => "main"
    it.setparm(given)                                // => 1
    it.text22                                        // => "far"
    Right(it.getdbqxsyncpath(), 9)                   // => "/dbqxsync"
end subroutine

public subroutine test_ended_by_its_event ()
    copier victim
    victim = create copier
    victim.does = "destroy"
    victim.sync("tidy")
    IsValid(victim)                                  // => false
    FileExists("tidied")                             // => true
end subroutine
