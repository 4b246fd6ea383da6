global type safe from nonvisualobject
    long whole
end type

public subroutine work ()
    coder letters
    crypter keys
    jwtgenerator pass
    compressor packer
    extractor unpacker
    blob key, closed, packed
    int i
    letters = create coder
    keys = create crypter
    pass = create jwtgenerator
    packer = create compressor
    unpacker = create extractor
    for i = 1 to 20
        keys.symmetricgeneratekey(aescipher, 32, key)
        packer.compress(keys.symmetricencrypt(aescipher, "a secret", key), packed)
        unpacker.extract(packed, closed)
        if String(keys.symmetricdecrypt(aescipher, closed, key), encodingansi) = "a secret" then whole++
        pass.key = letters.hexencode(key)
        pass.setsubject(String(i))
        if pass.gettoken() <> "" then whole++
    end for
end subroutine
