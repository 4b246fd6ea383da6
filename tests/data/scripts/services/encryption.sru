// Coder and crypter. Numbers are those of the enumerations: 0 is AES, RSA and SHA-1, 2 is SHA-256.
global type encryption from nonvisualobject
end type

public function string hex (blob data)
    coder it
    it = create coder
    return it.hexencode(data)
end function

public subroutine test_coding ()
    coder it
    it = create coder
    string nothing = null
    it.hexencode("AZ")                                              // => string 415A
    it.base64encode("foob")                                         // => string Zm9vYg==
    it.base64encode(Blob("A"))                                      // => string QQA=
    it.base64urlencode("foob")                                      // => string Zm9vYg
    it.base32encode("foob")                                         // => string MZXW6YQ=
    it.urlencode("a b/ä")                                           // => string a%20b%2F%C3%A4
    String(it.urldecode("a%20b%2F%C3%A4"), encodingansi)            // => string a b/ä
    String(it.base64decode(ToAnsi("Zm9vYg==")), encodingansi)       // => string foob
    Len(it.hexdecode(""))                                           // => long 0
    IsNull(it.hexdecode(nothing))                                   // => true
    IsNull(it.hexencode(nothing))                                   // => true
    it.hexdecode("ABC")                                             // => error 20122
    it.hexencode(Left("😀", 1))                                      // => error 20120
end subroutine

public subroutine test_ciphers ()
    crypter it
    it = create crypter
    blob key, data, vector
    it.symmetricgeneratekey(0, 32, key)                             // => integer 1
    Len(key)                                                        // => long 32
    data = it.symmetricencrypt(0, "a secret", key)
    Len(data)                                                       // => long 36
    it.symmetricdecrypt(0, data, "0123456789abcdef")                // => error 20129
    it.symmetricencrypt(0, "a secret", "short")                     // => error 20125
    it.symmetricencrypt(1, "a secret", key)                         // => error 20124
    String(it.symmetricdecrypt(0, data, key), encodingansi)         // => string a secret
    data = it.symmetricencrypt(0, "a secret", "0123456789abcdef", 1, "fedcba9876543210")
    Len(data)                                                       // => long 16
    String(it.symmetricdecrypt(0, data, "0123456789abcdef", 1, "fedcba9876543210", 4), encodingansi) // => string a secret
end subroutine

public subroutine test_keys ()
    crypter it
    it = create crypter
    blob private_key, public_key, data, signature
    it.asymmetricgeneratekey(0, 2048, private_key, public_key)      // => integer 1
    data = it.asymmetricencrypt(0, "a secret", public_key)
    String(it.asymmetricdecrypt(0, data, private_key), encodingansi) // => string a secret
    signature = it.asymmetricsign(0, "an order", private_key)
    it.asymmetricverifysign(0, "an order", public_key, signature)   // => integer 1
    it.asymmetricverifysign(0, "another", public_key, signature)    // => integer 0
end subroutine

public subroutine test_digests ()
    crypter it
    it = create crypter
    blob data
    data = it.md5("abc")
    hex(data)                                                       // => string 900150983CD24FB0D6963F7D28E17F72
    data = it.sha(0, "abc")
    hex(data)                                                       // => string A9993E364706816ABA3E25717850C26C9CD0D89D
    data = it.hmac(2, "what do ya want for nothing?", "Jefe")
    hex(data)                                                       // => string 5BDCC146BF60754E6A042426089575C75A003F089D2739839DEC58B964EC3843
end subroutine
