/*
 * Holds two RSA key pairs as text, one for the client and one for the server, so that both ends of
 * a test connection can be played in one process. TestClient is given its own private key and the
 * server's public one; ServerFrame uses the other two. The halves of a pair belong together and
 * have to be replaced together.
 */
#pragma once
#include <string_view>

/// Throw-away RSA keys made for these tests; nothing else ever uses them.
inline constexpr std::string_view testClientPrivateKey =
    "MIICdeBJEWKXBwvdezqU9f5MQBIWGNEXZtZnqaOiCvCNVmNWWWasJGurgRWiy5b5B94sgCfok+AsxhU2ZVnG0qpGwQHosP69YeVE"
    "E7FDN6Pr0F7jRp4+7sDbtMFh+Dh/xr2cwBFMm8VKp7fkAyTOArPFpliKKdbwPyW01F0Jf2pwK0vJq+pHJ0sgNSYz0cYGlhL5d7HR"
    "ngcFriwgr+h/lKfcLAx5AgMBAAECgYBpbTKOzIl4PiaYIW84mtjPSrQqUzEJ2PGp5rAeIBd4vgHrDH4OtNeWGGoLQJR8FxoX+3CP"
    "qJttBqZ16vEbXxp5YTwB4hRqLurIJMpj8z0kpy7ABoOfYHb1+0JkeWDIkv2l74I9i3LMOV4c7tGyJEt6K24Boa4JjJnqQFo+N0//"
    "AQJBAPP1vno8w8lCOCgPhof6gYvmIMKE0vQSEJQhj0irh9Q1nPzn/q9KXGpdYxwzy0eMGs9DVw3LcKnozZrujNWRuPECQQDz32ZK"
    "T2WIOTD8y01czHD8jCcbfjzhdcMCrzI/B7+EgNnPDyes7oLMPdwqTigphyqXTYnBkkeBSZ7lF6ShdUwJAkEAoCIsd3wvX4nx5ona"
    "WqNaKYRS+JvLBJ5e93zX2nGNZQQUGgYGLPV4l/DYv4hX5IzYhDfFiq6BM2Y2n336P625YQJADXHKdNxNr6XfgoA+wpfuvq2HVmeu"
    "OYvBdXttHLZzo31rBJRETq9TfKkIYzit1CREf9ThfE9xK7qATQbxp4kM6QJBAI8Mvw4fLZfMMOW8TCaRm1Ha02wsKlf9Ncy9hP/h"
    "Lz1mFa1/2A+8eIOPvcf4GcyPDpUTfuKWgPEMNV2M2BA20+U=";
// Goes with testClientPrivateKey; ServerFrame passes it on when it builds a frame for the client.
inline constexpr std::string_view testClientPublicKey =
    "MIGfMA0GCSqGSIb3DQEBAQUAA4GNADCBiQKBgQDoZyhZrsAhrqtXOlvPG7jKJMfiKqKme02KCN6LmcBj7s0efGJlzhOxQzej69Be"
    "40aePu7A27TBYfg4f8a9nMARTJvFSqe35AMkzgKzxaZYiinW8D8ltNRdCX9qcCtLyavqRydLIDUmM9HGBpYS+Xex0Z4HBa4sIK/o"
    "f5Sn3CwMeQIDAQAB";
// The compiler joins the pieces into one string without line breaks, so a piece may be cut
// anywhere.
inline constexpr std::string_view testServerPrivateKey =
    "MIICdxANKNGFJtknmwzJ9z2HBMAIUKYTQhNhbjKeNyYYQeIDGH13FLPzUsHF+JoNdV+Fs9/MsWObNI9Ezf7adcuGf2eSxW/kCKv8"
    "WI9nJjdKRO1048MiQBhhBqZH0S8HmdN8BWFP3sw6+luu4S8VBAXcZ02vwZSZe8FsENSRUxZ/As42vdUFgBH2mV4ztsN0rtjrY0ib"
    "IR/AVEHHDr0Lai93YamtAgMBAAECgYBhiYIsMPVt4huv5sK+tNUrAzDTK0gEywRuXJkgNLs8gGqKUKEJ9ljFbzDYrCHNQ/j3oysD"
    "GTVfw3lrSty4DnF3zQy2P2uoYNmVcCIyWUE+6X4hV9XzpMfkMFgl6aMUOzHKxy50TJ7wqycUKwQDDPNtfeOVH/z8fPx+0aLVWsut"
    "hQJBAOMccwZQGJ1LeQ/haJB6eKQvydoIcvo2ZDEo4X6MTV/alYPvONAq3Uz82z1mlM3xeN0ndZRB+jEfIqZt0xqxoZcCQQDWJZr+"
    "nZ5MFgwiVsv8ZcYuLBWGBRpGpB185jVx2dzI7wat3DSxohn9QbEdexb3jwY/DSB+ZLxj323al290Ua9bAkEAr5dZX3Ih9ctaiGqw"
    "m7P0/oxsNgT+UHIpONDwtxTm5ctsehtFA72AaHu/TlO3jRq7ZdGSWNRCCiSWd7LF2wendQJAY8j+Iiq7+mRDnzSmtKOP5y/vj5WN"
    "GuGaQ/rZaIXGFXMbv6Pege8xAQu9Ril3GD/y/ypUu9Cg4EDaZYMvEhqGBQJAZW7fJO1F0zdw4RRPNi77S37e6MPcroC32vYn1UJZ"
    "Ud2AbTZ9yZDk4/0iZR/LXlLk4QT4SABf7VpqTqQntsmYMg==";
// A key of another size would change the length of RSA encrypted frames: the TCP test counts on
// 128 encrypted bytes, 135 with the 7 readable ones before them.
inline constexpr std::string_view testServerPublicKey =
    "MIGfMA0GCSqGSIb3DQEBAQUAA4GNADCBiQKBgQC9+yTE5h71F/iHU5VPlpt/2MUTXTwdVKcfGnc61a93gKiP6g1s/FiPZyY3SkTt"
    "dOPDIkAYYQamR9EvB5nTfAVhT97MOvpbruEvFQQF3GdNr8GUmXvBbBDUkVMWfwLONr3VBYAR9pleM7bDdK7Y62NImyEfwFRBxw69"
    "C2ovd2GprQIDAQAB";
