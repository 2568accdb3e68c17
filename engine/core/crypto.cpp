#include <godot_cpp/classes/crypto.hpp>
#include <godot_cpp/classes/hashing_context.hpp>

#include <openssl/evp.h>
#include <sys/random.h>

namespace godot {

void Crypto::_bind_methods() {
    ClassDB::bind_method(D_METHOD("generate_random_bytes", "size"), &Crypto::generate_random_bytes);
}

PackedByteArray Crypto::generate_random_bytes(int64_t size) {
    PackedByteArray bytes;
    ERR_FAIL_COND_V(size < 0, bytes);
    bytes.resize(size);
    for (int64_t filled = 0; filled < size;) {
        ssize_t got = getrandom(bytes.ptrw() + filled, size_t(size - filled), 0);
        if (got > 0) filled += got;
    }
    return bytes;
}

void HashingContext::_bind_methods() {
    ClassDB::bind_method(D_METHOD("start", "type"), &HashingContext::start);
    ClassDB::bind_method(D_METHOD("update", "chunk"), &HashingContext::update);
    ClassDB::bind_method(D_METHOD("finish"), &HashingContext::finish);
}

HashingContext::~HashingContext() { EVP_MD_CTX_free(static_cast<EVP_MD_CTX *>(context)); }

Error HashingContext::start(HashType type) {
    ERR_FAIL_COND_V_MSG(context, ERR_ALREADY_IN_USE, "The hash before this one was not finished.");
    const EVP_MD *method = type == HASH_MD5 ? EVP_md5() : type == HASH_SHA1 ? EVP_sha1() : EVP_sha256();
    context = EVP_MD_CTX_new();
    if (EVP_DigestInit_ex(static_cast<EVP_MD_CTX *>(context), method, nullptr) == 1) return OK;
    EVP_MD_CTX_free(static_cast<EVP_MD_CTX *>(context));
    context = nullptr;
    return ERR_UNAVAILABLE;
}

Error HashingContext::update(const PackedByteArray &chunk) {
    ERR_FAIL_COND_V_MSG(!context, ERR_UNCONFIGURED, "No hash was started.");
    bool good = EVP_DigestUpdate(static_cast<EVP_MD_CTX *>(context), chunk.ptr(), size_t(chunk.size())) == 1;
    return good ? OK : FAILED;
}

PackedByteArray HashingContext::finish() {
    PackedByteArray digest;
    ERR_FAIL_COND_V_MSG(!context, digest, "No hash was started.");
    unsigned length = 0;
    digest.resize(EVP_MAX_MD_SIZE);
    EVP_DigestFinal_ex(static_cast<EVP_MD_CTX *>(context), digest.ptrw(), &length);
    EVP_MD_CTX_free(static_cast<EVP_MD_CTX *>(context));
    context = nullptr;
    digest.resize(length);
    return digest;
}

} // namespace godot
