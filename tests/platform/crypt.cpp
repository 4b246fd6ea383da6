/*
 * Tests the codings, digests, ciphers, key pairs and signatures of shr/crypt.h against published
 * values, against the openssl program and against altered input. Functions that produce data
 * return a result with the data and a failure, so a test compares either the bytes or the reason
 * for refusal. openssl_program exchanges files with the command line tool in a temporary folder,
 * and data goes both ways, so that an error made alike in both directions of this code would still
 * show. The key pairs come from pair_of and are shared by the tests.
 */
#include "shr/crypt.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

using namespace shr::crypt;

namespace {

// Copies the bytes, zero bytes included, so the text stays valid after the data are gone.
std::string text_of(input data) { return {reinterpret_cast<const char*>(data.data()), data.size()}; }

bytes from_hex(std::string_view digits) { return decode(coding::hex, digits).data; }

// A failure becomes text with its number, so a failed comparison shows the reason instead of an
// empty string.
std::string hex_of(const result& made) {
    return made.failed == failure::none ? encode(coding::hex, made.data)
                                        : "failure " + std::to_string(static_cast<int>(made.failed));
}

// Bits are counted from the lowest one of the first byte: bit 10 is in byte 1 and is flipped with
// 1 << 2. The original stays as it is.
bytes with_bit_changed(input data, std::size_t bit) {
    bytes changed(data.begin(), data.end());
    changed[bit / 8] ^= std::byte(1 << bit % 8);
    return changed;
}

// Runs the program openssl on files in a temporary folder, to exchange keys and data with it.
class openssl_program {
  public:
    openssl_program() {
        // An array rather than a pointer to a literal, because mkdtemp replaces the X's in place.
        char folder[] = "/tmp/orvant-crypt-XXXXXX";
        if (mkdtemp(folder)) folder_ = folder;
    }
    // Takes the private keys that were written there along with the rest.
    ~openssl_program() { std::filesystem::remove_all(folder_); }
    // A copy would remove the folder while the other object still uses it.
    openssl_program(const openssl_program&) = delete;
    openssl_program& operator=(const openssl_program&) = delete;

    void write(const char* name, input data) const {
        // The temporary stream is closed at the end of the statement, so a program run next finds
        // the whole file.
        std::ofstream(folder_ / name, std::ios::binary) << text_of(data);
    }
    // A file that doesn't exist gives an empty string, like an empty one.
    std::string read(const char* name) const {
        std::ifstream file(folder_ / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // Runs in the folder, so arguments can use bare file names. Messages go to the file "output",
    // which the next run overwrites. Standard input is empty, so a command that reads from it
    // meets the end at once instead of waiting.
    bool run(const std::string& arguments) const {
        const std::string command =
            "cd " + folder_.string() + " && openssl " + arguments + " >output 2>&1 </dev/null";
        return std::system(command.c_str()) == 0;
    }

  private:
    std::filesystem::path folder_;
};

// The keys are made only once, since RSA takes a while.
const key_pair& pair_of(key_kind kind) {
    // Both pairs are made at the first call, whichever kind is asked for. A failure is kept inside
    // the pair and has to be checked there.
    static const key_pair rsa = new_pair(key_kind::rsa, 2048), ec = new_pair(key_kind::ec, 256);
    return kind == key_kind::rsa ? rsa : ec;
}

}  // namespace

TEST(Crypt, CodesAsPublished) {
    // The lengths from 0 to 6 go through the different amounts of padding. The last row brings in
    // the characters in which the codings differ: FB FF 7E splits into the six-bit values 62, 63,
    // 61 and 62, which are "+/9+" in base64 and "-_9-" in its form for addresses.
    const struct {
        std::string_view data, hex, base64, base64_url, base32, url;
    } cases[] = {
        {"", "", "", "", "", ""},
        {"f", "66", "Zg==", "Zg", "MY======", "f"},
        {"fo", "666F", "Zm8=", "Zm8", "MZXQ====", "fo"},
        {"foo", "666F6F", "Zm9v", "Zm9v", "MZXW6===", "foo"},
        {"foob", "666F6F62", "Zm9vYg==", "Zm9vYg", "MZXW6YQ=", "foob"},
        {"fooba", "666F6F6261", "Zm9vYmE=", "Zm9vYmE", "MZXW6YTB", "fooba"},
        {"foobar", "666F6F626172", "Zm9vYmFy", "Zm9vYmFy", "MZXW6YTBOI======", "foobar"},
        {"\xFB\xFF~ +/%\xC3\xA4", "FBFF7E202B2F25C3A4", "+/9+ICsvJcOk", "-_9-ICsvJcOk",
         "7P7X4IBLF4S4HJA=", "%FB%FF~%20%2B%2F%25%C3%A4"},
    };
    for (const auto& each : cases) {
        const std::pair<coding, std::string_view> texts[] = {{coding::hex, each.hex},
                                                             {coding::base64, each.base64},
                                                             {coding::base64_url, each.base64_url},
                                                             {coding::base32, each.base32},
                                                             {coding::url, each.url}};
        // Each text is checked in both directions, so encoding has to give exactly this form, with
        // capitals in hex and with padding where the row has it.
        for (const auto& [which, text] : texts) {
            EXPECT_EQ(encode(which, bytes_of(each.data)), text);
            const result decoded = decode(which, text);
            EXPECT_EQ(decoded.failed, failure::none) << text;
            EXPECT_EQ(text_of(decoded.data), each.data);
        }
    }
}

TEST(Crypt, DecodesWhatOthersWrite) {
    // Reading is more lenient than writing, within limits. Blanks and line breaks are skipped in
    // hex, small letters are taken, and base64 padding may be left out. If there is padding,
    // though, it must be complete and stand at the end. A single base64 character is refused
    // because its 6 bits don't fill a byte, and in a URL a "+" stays a plus sign.
    const struct {
        coding which;
        std::string_view text, data;  // "!": refused
    } cases[] = {
        {coding::hex, "66 6f\r\n6F", "foo"},
        {coding::hex, "666", "!"},
        {coding::hex, "66=", "!"},
        {coding::hex, "6G", "!"},
        {coding::base64, "Zm9v\r\nYg", "foob"},
        {coding::base64, "Zm9vYg=", "!"},
        {coding::base64, "Zm9vYg===", "!"},
        {coding::base64, "Zm9v====", "!"},
        {coding::base64, "Zg==Zg==", "!"},
        {coding::base64, "Z", "!"},
        {coding::base64, "-_9-", "!"},
        {coding::base64, "Zm\xC3\xA4", "!"},
        {coding::base64_url, "Zg==", "f"},
        {coding::base64_url, "+/9+", "!"},
        {coding::base32, "mzxw6===", "foo"},
        {coding::base32, "MZXW6Y", "!"},
        {coding::base32, "M", "!"},
        {coding::base32, "MZ1=====", "!"},
        {coding::url, "a+b%2f%C3%a4", "a+b/\xC3\xA4"},
        {coding::url, "100%", "!"},
        {coding::url, "%4", "!"},
        {coding::url, "%4 ", "!"},
    };
    for (const auto& each : cases) {
        const result decoded = decode(each.which, each.text);
        // No row expects "!" as data, so it can stand for a refusal.
        EXPECT_EQ(decoded.failed == failure::none ? text_of(decoded.data) : "!", each.data) << each.text;
    }
}

TEST(Crypt, DigestsAsPublished) {
    const struct {
        hash which;
        std::string_view of_abc, of_nothing;
    } cases[] = {
        {hash::md5, "900150983CD24FB0D6963F7D28E17F72", "D41D8CD98F00B204E9800998ECF8427E"},
        {hash::sha1, "A9993E364706816ABA3E25717850C26C9CD0D89D", "DA39A3EE5E6B4B0D3255BFEF95601890AFD80709"},
        {hash::sha224, "23097D223405D8228642A477BDA255B32AADBCE4BDA0B3F7E36C9DA7",
         "D14A028C2A3A2BC9476102BB288234C415A2B01F828EA62AC5B3E42F"},
        {hash::sha256, "BA7816BF8F01CFEA414140DE5DAE2223B00361A396177A9CB410FF61F20015AD",
         "E3B0C44298FC1C149AFBF4C8996FB92427AE41E4649B934CA495991B7852B855"},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(hex_of(digest(each.which, bytes_of("abc"))), each.of_abc);
        EXPECT_EQ(hex_of(digest(each.which, {})), each.of_nothing);
    }
    // For these two only the length is checked, 384 and 512 bits in bytes.
    EXPECT_EQ(digest(hash::sha384, {}).data.size(), 48u);
    EXPECT_EQ(digest(hash::sha512, {}).data.size(), 64u);
    // Numbers outside the enumeration, above and below, must be refused and not used to pick a
    // digest.
    EXPECT_EQ(digest(static_cast<hash>(6), {}).failed, failure::unknown_choice);
    EXPECT_EQ(digest(static_cast<hash>(-1), {}).failed, failure::unknown_choice);

    // The data come first and the key second; "Jefe" is the key.
    EXPECT_EQ(hex_of(hmac(hash::sha256, bytes_of("what do ya want for nothing?"), bytes_of("Jefe"))),
              "5BDCC146BF60754E6A042426089575C75A003F089D2739839DEC58B964EC3843");
    // An empty key and empty data are valid input and give a code as well.
    EXPECT_EQ(hex_of(hmac(hash::sha256, {}, {})),
              "B613679A0814D9EC772F95D778C35FC5FF1697C493715653C6C712144292C5AD");
}

TEST(Crypt, SealedDataAreRefusedWhenAltered) {
    // A published test vector: nonce, encrypted data, tag.
    EXPECT_EQ(hex_of(decrypt(cipher_choice{},
                             from_hex("CAFEBABEFACEDBADDECAF888"
                                      "42831EC2217774244B7221B784D0D49CE3AA212F2C02A4E035C17E2329ACA12E"
                                      "21D514B25466931C7D8F6A5AAC84AA051BA30B396A0AAC973D58E091473F5985"
                                      "4D5C2AF327CD64A62CF35ABD2BA6FAB4"),
                             from_hex("FEFFE9928665731C6D6A8F9467308308"))),
              "D9313225F88406E5A55909C5AFF5269A86A7A9531534F7DA2E4C303D8A318A72"
              "1C3C0C95956809532FCF0E2449A6B525B16AEDF5AA0DE657BA637B391AAFD255");

    // The sizes are in bytes and stand for AES with 128, 192 and 256 bits.
    for (std::size_t size : {16, 24, 32}) {
        const bytes key = new_key(cipher::aes, size).data;
        ASSERT_EQ(key.size(), size);
        for (std::string_view data : {"", "a secret", "one that is longer than a block"}) {
            const bytes sealed = encrypt(cipher_choice{}, bytes_of(data), key).data;
            // Sealing the same data again must give other bytes, because each call takes a new
            // nonce. With a fixed nonce, equal data would be recognisable and the mode would lose
            // its protection.
            EXPECT_NE(sealed, encrypt(cipher_choice{}, bytes_of(data), key).data);
            const result opened = decrypt(cipher_choice{}, sealed, key);
            EXPECT_EQ(opened.failed, failure::none);
            EXPECT_EQ(text_of(opened.data), data);
            // Goes through the nonce, the data and the tag. Even for empty data there are 28
            // bytes, which makes 224 changed versions.
            for (std::size_t bit = 0; bit < sealed.size() * 8; ++bit)
                EXPECT_EQ(decrypt(cipher_choice{}, with_bit_changed(sealed, bit), key).failed,
                          failure::not_decrypted);
            // The cuts include lengths below 28, where nonce and tag aren't complete. These must
            // be refused too, without reading beyond the end.
            for (std::size_t cut = 0; cut < sealed.size(); ++cut)
                EXPECT_EQ(decrypt(cipher_choice{}, input(sealed).first(cut), key).failed,
                          failure::not_decrypted);
        }
    }
}

TEST(Crypt, BlocksAreThoseOfOtherPrograms) {
    const struct {
        const char* name;
        cipher kind;
        std::size_t key_size, block_size;
    } cases[] = {
        {"aes-128-cbc", cipher::aes, 16, 16},        {"aes-192-cbc", cipher::aes, 24, 16},
        {"aes-256-cbc", cipher::aes, 32, 16},        {"des-ede-cbc", cipher::triple_des, 16, 8},
        {"des-ede3-cbc", cipher::triple_des, 24, 8},
    };
    const openssl_program program;
    for (const auto& each : cases) {
        const bytes key = new_key(each.kind, each.key_size).data;
        // With a fixed vector the result depends only on key and data, so it can be compared byte
        // for byte with that of openssl.
        const bytes vector(each.block_size, std::byte{0x5A});
        for (const auto padding : {cipher_padding::pkcs, cipher_padding::none}) {
            // Without padding the data must fill whole blocks, and 32 is a multiple of both 8 and
            // 16. The 37 bytes fit neither, so padding takes them to 48 with AES and to 40 with
            // triple DES.
            const std::string data(padding == cipher_padding::none ? 32 : 37, 'x');
            const cipher_choice choice{each.kind, cipher_mode::cbc, padding, vector};
            program.write("data", bytes_of(data));
            ASSERT_TRUE(program.run(std::string("enc -") + each.name + " -in data -out encrypted -K " +
                                    encode(coding::hex, key) + " -iv " + encode(coding::hex, vector) +
                                    (padding == cipher_padding::none ? " -nopad" : "")))
                << program.read("output");
            const result encrypted = encrypt(choice, bytes_of(data), key);
            // The vector isn't part of the encrypted data in this mode, so whoever decrypts must
            // be given it separately.
            EXPECT_EQ(text_of(encrypted.data), program.read("encrypted")) << each.name;
            EXPECT_EQ(text_of(decrypt(choice, encrypted.data, key).data), data) << each.name;
        }
    }
}

TEST(Crypt, CiphersTellWhatIsWrong) {
    // Only the sizes matter here. Sixteen bytes are a right vector for AES, eight are right for
    // triple DES and too short for AES.
    const bytes key(16), block(16), vector(8);
    const auto cbc = cipher_mode::cbc;
    const auto pkcs = cipher_padding::pkcs, none = cipher_padding::none;
    // The data size is 4 except where the length itself is tested: 15 bytes without padding don't
    // fill a block. Triple DES given alone is refused for its mode, since the default mode isn't
    // offered for it.
    const struct {
        cipher_choice choice;
        std::size_t data_size, key_size;
        failure failed;
    } cases[] = {
        {{}, 4, 15, failure::key_length},
        {{}, 4, 0, failure::key_length},
        {{cipher::triple_des}, 4, 16, failure::wrong_mode},
        {{static_cast<cipher>(2)}, 4, 16, failure::unknown_choice},
        {{cipher::aes, static_cast<cipher_mode>(2)}, 4, 16, failure::unknown_choice},
        {{cipher::aes, cbc, pkcs, vector}, 4, 16, failure::vector_length},
        {{cipher::aes, cbc, pkcs, {}}, 4, 16, failure::vector_length},
        {{cipher::aes, cbc, static_cast<cipher_padding>(1), block}, 4, 16, failure::unknown_choice},
        {{cipher::aes, cbc, none, block}, 15, 16, failure::data_length},
        {{cipher::triple_des, cbc, pkcs, vector}, 4, 8, failure::key_length},
    };
    for (const auto& each : cases)
        EXPECT_EQ(encrypt(each.choice, bytes(each.data_size), bytes(each.key_size)).failed, each.failed);
    // Encrypting 15 bytes without padding reports the length, but decrypting them reports only
    // that it failed.
    EXPECT_EQ(decrypt({cipher::aes, cbc, none, block}, bytes(15), key).failed, failure::not_decrypted);
    // Eight bytes are no key size of AES, so no key is made.
    EXPECT_EQ(new_key(cipher::aes, 8).failed, failure::key_length);
    EXPECT_EQ(new_key(static_cast<cipher>(2), 16).failed, failure::unknown_choice);
}

TEST(Crypt, PairsWorkWithOtherPrograms) {
    const openssl_program program;
    const input data = bytes_of("an order");
    program.write("data", data);
    for (const key_kind kind : {key_kind::rsa, key_kind::ec}) {
        const key_pair& pair = pair_of(kind);
        ASSERT_EQ(pair.failed, failure::none);
        program.write("private", pair.private_key);
        program.write("public", pair.public_key);
        // Signed here and verified by openssl, then the other way round below. Both sides have to
        // use SHA-256.
        program.write("signature", sign(kind, data, pair.private_key).data);
        EXPECT_TRUE(program.run("dgst -sha256 -verify public -signature signature data"));
        ASSERT_TRUE(program.run("dgst -sha256 -sign private -out theirs data"));
        // Read into memory now, since the file is written again by the next round and by the
        // encryption test below.
        const std::string theirs = program.read("theirs");
        // The signature can also be checked with the private key, and with a key in DER form.
        ASSERT_TRUE(program.run("pkey -in private -pubout -outform DER -out der"));
        for (const std::string& key :
             {text_of(pair.public_key), text_of(pair.private_key), program.read("der")})
            EXPECT_EQ(verify(kind, data, bytes_of(key), bytes_of(theirs)), failure::none);
    }
    // The digest has to be named, because openssl would otherwise use SHA-1 for this padding and
    // neither side could decrypt what the other wrote.
    const std::string oaep = " -pkeyopt rsa_padding_mode:oaep -pkeyopt rsa_oaep_md:sha256";
    const key_pair& pair = pair_of(key_kind::rsa);
    // The loop ended with the EC pair, so the file "private" has to be written again with the RSA
    // key.
    program.write("private", pair.private_key);
    program.write("encrypted", encrypt(key_kind::rsa, data, pair.public_key).data);
    ASSERT_TRUE(program.run("pkeyutl -decrypt -inkey private -in encrypted -out decrypted" + oaep));
    EXPECT_EQ(program.read("decrypted"), "an order");
    // The private key file contains the public half too, and that is what openssl encrypts with.
    ASSERT_TRUE(program.run("pkeyutl -encrypt -inkey private -in data -out theirs" + oaep));
    EXPECT_EQ(text_of(decrypt(key_kind::rsa, bytes_of(program.read("theirs")), pair.private_key).data),
              "an order");
}

TEST(Crypt, SignaturesAndEncryptedDataAreRefusedWhenAltered) {
    const input data = bytes_of("an order");
    for (const key_kind kind : {key_kind::rsa, key_kind::ec}) {
        const key_pair& pair = pair_of(kind);
        const bytes signature = sign(kind, data, pair.private_key).data;
        // A valid signature for other data, an empty one and a damaged one are all reported in the
        // same way.
        EXPECT_EQ(verify(kind, bytes_of("another"), pair.public_key, signature), failure::wrong_signature);
        EXPECT_EQ(verify(kind, data, pair.public_key, {}), failure::wrong_signature);
        // Steps of 7 save time and still reach every bit position within a byte, since 7 and 8
        // have no common factor: bits 0, 7, 14 and 21 are at positions 0, 7, 6 and 5.
        for (std::size_t bit = 0; bit < signature.size() * 8; bit += 7)
            EXPECT_EQ(verify(kind, data, pair.public_key, with_bit_changed(signature, bit)),
                      failure::wrong_signature);
    }
    const key_pair& pair = pair_of(key_kind::rsa);
    // The most that fits a 2048-bit key: of its 256 bytes the padding with SHA-256 takes 2 * 32 +
    // 2 = 66, which leaves 190. One byte more is refused below as too long.
    const std::string longest(190, 'x');
    const bytes encrypted = encrypt(key_kind::rsa, bytes_of(longest), pair.public_key).data;
    EXPECT_EQ(text_of(decrypt(key_kind::rsa, encrypted, pair.private_key).data), longest);
    EXPECT_EQ(decrypt(key_kind::rsa, with_bit_changed(encrypted, 99), pair.private_key).failed,
              failure::not_decrypted);
    EXPECT_EQ(encrypt(key_kind::rsa, bytes_of(longest + "x"), pair.public_key).failed, failure::too_long);
}

TEST(Crypt, TokensHavePlainSignatures) {
    const input data = bytes_of("head.claims");
    // An EC signature in a token is two numbers of 32 bytes side by side, 64 in all, without the
    // DER wrapping that openssl uses. The 300 signatures below contain 600 numbers, of which about
    // two should begin with a zero byte.
    const key_pair &rsa = pair_of(key_kind::rsa), &ec = pair_of(key_kind::ec);
    // For RSA a token's signature is the ordinary one. The comparison works because signing the
    // same data twice gives the same bytes.
    EXPECT_EQ(sign_token(key_kind::rsa, data, rsa.private_key).data,
              sign(key_kind::rsa, data, rsa.private_key).data);
    // One number in 256 begins with a zero byte, which has to stay.
    for (int i = 0; i < 300; ++i) ASSERT_EQ(sign_token(key_kind::ec, data, ec.private_key).data.size(), 64u);
    // The public half can't sign and is refused as a key.
    EXPECT_EQ(sign_token(key_kind::ec, data, ec.public_key).failed, failure::not_a_key);
}

TEST(Crypt, KeysThatDontServeAreRefused) {
    const openssl_program program;
    program.write("private", pair_of(key_kind::rsa).private_key);
    // For keys with a password OpenSSL would ask at the terminal.
    ASSERT_TRUE(program.run("pkcs8 -topk8 -in private -passout pass:word -out locked"));
    // The second way to lock a key: here the PEM header tells of the encryption, while the command
    // before wraps the key in an encrypted PKCS #8 structure. Both have to be recognised.
    ASSERT_TRUE(program.run("rsa -in private -aes128 -traditional -passout pass:word -out older"));
    ASSERT_TRUE(program.run("genrsa -out weak 1024"));
    // A valid key, but on the 384-bit curve, while EC keys here are on the one with 256 bits.
    ASSERT_TRUE(program.run("genpkey -algorithm EC -pkeyopt ec_paramgen_curve:secp384r1 -out curve"));
    // Apart from keys with a password, the rows cover a key that is too short, a key of the other
    // kind, a public key used for signing, one that is cut off and an empty one. The last row has
    // a good key, so only the unknown kind can be the reason.
    const struct {
        key_kind kind;
        std::string key;
        failure failed;
    } cases[] = {
        {key_kind::rsa, program.read("locked"), failure::not_a_key},
        {key_kind::rsa, program.read("older"), failure::not_a_key},
        {key_kind::rsa, program.read("weak"), failure::weak_key},
        {key_kind::ec, program.read("curve"), failure::not_a_key},
        {key_kind::ec, program.read("private"), failure::not_a_key},
        {key_kind::rsa, text_of(pair_of(key_kind::rsa).public_key), failure::not_a_key},
        {key_kind::rsa, program.read("private").substr(0, 900), failure::not_a_key},
        {key_kind::rsa, "", failure::not_a_key},
        {static_cast<key_kind>(2), program.read("private"), failure::unknown_choice},
    };
    for (const auto& each : cases)
        EXPECT_EQ(sign(each.kind, bytes_of("data"), bytes_of(each.key)).failed, each.failed) << each.key;
    // EC keys serve for signatures only, so encrypting fails even with a valid key.
    EXPECT_EQ(encrypt(key_kind::ec, {}, pair_of(key_kind::ec).public_key).failed, failure::cannot_encrypt);
    // New pairs keep to the same limits as keys that are read: 1024 bits are too few for RSA, and
    // 384 isn't offered for EC. A negative size must be refused as well.
    for (const auto& [kind, bits] :
         {std::pair{key_kind::rsa, 1024}, {key_kind::rsa, -1}, {key_kind::ec, 384}})
        EXPECT_EQ(new_pair(kind, bits).failed, failure::key_size);
}
