// The digests that stand for an account's password: the password itself never leaves the client.
#pragma once

#include "Base/Crypt/CptApi.h"

// Of the password and the account's e-mail address, whose letter case does not count. The two digests are in the form
// of CptHash.
CptDigest GmCredentialDigest(const char16_t* email, const char16_t* password);

// Proves to a server that one knows the credential digest, for this one connection.
CptDigest GmChallengeDigest(uint32_t clientValue, uint32_t serverValue, const CptDigest& credential);
