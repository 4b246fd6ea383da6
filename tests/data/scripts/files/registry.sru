// Keys and typed values of the registry.
global type registry from nonvisualobject
    constant string app = "HKEY_CURRENT_USER\Software\App"
    string list[]
end type

private function string joined (string texts[])
    string all
    long i
    for i = 1 to UpperBound(texts)
        all += "<" + texts[i] + ">"
    end for
    return all
end function

public subroutine test_before_the_first_change ()
    string text = "old", names[] = {"old"}, unknown = null
    RegistryGet(app, "a", text)                                 // => integer -1
    RegistryDelete(app, "")                                     // => -1
    RegistrySet(app, "a", unknown)                              // => null integer
    RegistryKeys(app, names)                                    // => -1
    text + joined(names)                                        // => old<old>
    RegistryKeys("HKEY_USERS", names)                           // => 1
    UpperBound(names)                                           // => 0
    names[2] = "new"
    joined(names)                                               // => <><new>
    DirectoryExists(".config")                                  // => false
end subroutine

public subroutine test_paths ()
    string text = null
    RegistrySet(app, "Größe", "groß")                           // => integer 1
    RegistryGet("hkey_current\SOFTWARE\app\", "GRÖßE", text)    // => 1
    text                                                        // => groß
    RegistryGet("HKEY_LOCAL_MACHINE\Software\App", "Größe", text) // => -1
    RegistrySet("HKEY_NOWHERE\a", "", "x")                      // => -1
    RegistrySet("HKEY_USERS_TOO", "", "x")                      // => -1
    RegistrySet("\text/plain'; --", "", "x")                    // => 1
    RegistryKeys("HKEY_CLASSES_ROOT", list)
    joined(list)                                                // => <text/plain'; -->
end subroutine

public subroutine test_types ()
    string text, texts[] = {"a", "b", "", "c"}, table[2, 2], unknown = null
    blob bytes, empty = Blob("")
    ulong number = 4294967295
    longlong wide = -5000000000
    RegistrySet(app, "v", registryexpandstring, "%HOME%")       // => 1
    RegistryGet(app, "v", registrystring, text)                 // => -1
    RegistryGet(app, "v", text)                                 // => 1
    text                                                        // => %HOME%
    RegistrySet(app, "v", registrylink, "there")
    RegistryGet(app, "v", text)                                 // => -1
    RegistryGet(app, "v", registrylink, text)                   // => 1

    RegistrySet(app, "v", registrynumberbigendian, number)      // => 1
    number = 0
    RegistryGet(app, "v", registrynumber, number)               // => -1
    RegistryGet(app, "v", registrynumberbigendian, number)      // => 1
    number                                                      // => unsignedlong 4294967295
    RegistrySet(app, "v", registrynumber, 42)                   // => 1
    RegistryGet(app, "v", registrynumber, number)
    number                                                      // => 42
    RegistrySet(app, "v", registrynumber64, wide)
    wide = 0
    RegistryGet(app, "v", registrynumber64, wide)               // => 1
    wide                                                        // => -5000000000

    RegistrySet(app, "v", registrybinary, Blob("ab"))           // => 1
    RegistryGet(app, "v", registrybinary, bytes)                // => 1
    String(bytes)                                               // => ab
    RegistrySet(app + "\empty", "v", registrybinary, empty)     // => -1
    RegistryDelete(app + "\empty", "")                          // => 1

    RegistrySet(app, "v", registrymultistring, texts)           // => 1
    RegistryGet(app, "v", registrymultistring, list)            // => 1
    joined(list)                                                // => <a><b>
    list[2] = unknown
    RegistrySet(app, "v", registrymultistring, list)            // => 1
    RegistryGet(app, "v", registrymultistring, texts)
    joined(texts)                                               // => <a>

    // The variable does not suit the type.
    RegistryGet(app, "v", registrymultistring, text)            // => -1
    RegistrySet(app, "v", registrymultistring, text)            // => -1
    RegistrySet(app, "v", registrystring, texts)                // => -1
    RegistrySet(app, "v", registrybinary, number)               // => -1
end subroutine

public subroutine test_listing_and_deleting ()
    string key = app + "\list", name = Fill("n", 300)
    RegistrySet(key, "z", "")
    RegistrySet(key, name, "")
    RegistrySet(key, "", "")
    RegistrySet(key, "Z", "again")
    RegistryValues(key, list)                                   // => 1
    joined(list) = "<z><" + name + "><>"                        // => true
    RegistrySet(key + "\B", "v", "")
    RegistrySet(key + "\a", "v", "")
    RegistryKeys(key, list)
    joined(list)                                                // => <a><B>

    RegistryDelete(key, "")                                     // => -1
    RegistryDelete("HKEY_USERS", "")                            // => -1
    RegistryDelete(key, "Z")                                    // => 1
    RegistryDelete(key, "Z")                                    // => -1
    RegistryDelete(key + "\A", "") + RegistryDelete(key + "\b", "") + RegistryDelete(key, "") // => 3
    RegistrySet(key, "new", "")
    RegistryValues(key, list)
    joined(list)                                                // => <new>
end subroutine
