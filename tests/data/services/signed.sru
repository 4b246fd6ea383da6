// Writes tokens of all kinds, and the keys that they are checked with.
global type signed from nonvisualobject
end type

private subroutine fill (string path, string text)
    int file = FileOpen(path, filestream, filewrite, fileshared, filereplace)
    FileWriteEx(file, Blob(text, encodingutf8))
    FileClose(file)
end subroutine

private subroutine write_token (string name, tokenalgorithm algorithm, string key, string other_half)
    jwtgenerator token
    token = create jwtgenerator
    token.algorithm = algorithm
    token.key = key
    token.setsubject("Jürgen")
    token.setexpiresat(4102444800)
    fill(name + ".token", token.gettoken())
    fill(name + ".key", other_half)
end subroutine

public subroutine write_tokens ()
    crypter keys
    blob private_key, public_key
    string secret = "a secret of 64 bytes, which the longest digest wants, says the RFC"
    keys = create crypter
    write_token("HS256", hs256, secret, secret)
    write_token("HS384", hs384, secret, secret)
    write_token("HS512", hs512, secret, secret)
    keys.asymmetricgeneratekey(rsakeys, 2048, private_key, public_key)
    write_token("RS256", rs256, String(private_key, encodingutf8), String(public_key, encodingutf8))
    keys.asymmetricgeneratekey(eckeys, 256, private_key, public_key)
    write_token("ES256", es256, String(private_key, encodingutf8), String(public_key, encodingutf8))
end subroutine
