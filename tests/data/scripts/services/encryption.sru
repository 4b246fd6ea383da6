// Coder and crypter.
global type encryption from nonvisualobject
end type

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
    it.symmetricgeneratekey(aescipher, 32, key)                     // => integer 1
    Len(key)                                                        // => long 32
    data = it.symmetricencrypt(aescipher, "a secret", key)
    Len(data)                                                       // => long 36
    it.symmetricdecrypt(aescipher, data, "0123456789abcdef")        // => error 20129
    it.symmetricencrypt(aescipher, "a secret", "short")             // => error 20125
    it.symmetricencrypt(tripledescipher, "a secret", key)           // => error 20124
    String(it.symmetricdecrypt(aescipher, data, key), encodingansi) // => string a secret
    data = it.symmetricencrypt(aescipher, "a secret", "0123456789abcdef", cbcmode, "fedcba9876543210")
    Len(data)                                                       // => long 16
    String(it.symmetricdecrypt(aescipher, data, "0123456789abcdef", cbcmode, "fedcba9876543210", pkcspadding), encodingansi) // => string a secret
end subroutine

public subroutine test_keys ()
    crypter it
    it = create crypter
    blob private_key, public_key, data, signature
    it.asymmetricgeneratekey(rsakeys, 2048, private_key, public_key) // => integer 1
    data = it.asymmetricencrypt(rsakeys, "a secret", public_key)
    String(it.asymmetricdecrypt(rsakeys, data, private_key), encodingansi) // => string a secret
    signature = it.asymmetricsign(rsakeys, "an order", private_key)
    it.asymmetricverifysign(rsakeys, "an order", public_key, signature) // => integer 1
    it.asymmetricverifysign(rsakeys, "another", public_key, signature) // => integer 0
end subroutine

public subroutine test_digests ()
    crypter it
    coder text
    string nothing = null
    it = create crypter
    text = create coder
    text.hexencode(it.md5("abc"))                                   // => string 900150983CD24FB0D6963F7D28E17F72
    text.hexencode(it.sha(sha1, "abc"))                             // => string A9993E364706816ABA3E25717850C26C9CD0D89D
    text.hexencode(it.hmac(sha256, "what do ya want for nothing?", "Jefe")) // => string 5BDCC146BF60754E6A042426089575C75A003F089D2739839DEC58B964EC3843
    IsNull(it.md5(nothing))                                         // => true
end subroutine
