// Two kinds of fingerprints by which a recording is recognised. A host feeds the pieces of
// one recording through a handle, in order, and collects what is new after each.
//
// One thread uses a handle at a time. A null handle does nothing.
#pragma once

#include <cstdint>

struct AFprinter;
struct PhpAFprinter;

extern "C" {

// ---- Landmarks: pairs of peaks in the spectrogram of mono sound, at any rate

AFprinter* CreateAFprinter();
// Begins another recording.
void InitAFprinter(AFprinter* handle);
// `*out_bytes` is the room in `out`, and afterwards what was written: records of six bytes,
// a hash (32 bits) and its time (16 bits, in hops of 512 samples; it wraps), low bytes first,
// sorted by time and hash. Records without room are lost. A chunk of at most 400 samples is
// dropped; else it doesn't matter how the recording is cut.
void ComputeAFprints(AFprinter* handle, const int16_t* pcm, int count, void* out, int* out_bytes);
void DestroyAFprinter(AFprinter* handle);

// ---- Band energies: one hash for every 64 samples at 5,512 Hz, some 86 a second

PhpAFprinter* CreatePhpAFprinter();
// Begins another recording.
void InitPhpAFprinter(PhpAFprinter* handle);
// `count` counts the samples of all channels: whole frames, and at least three seconds at
// 5,512 Hz or more. `*hash_count` is the room in `out`, and afterwards the count of hashes;
// with a null `out` it only gets the room that the call needs. False, with nothing written,
// for other input or too little room.
//
// The mean of the channels is written over the start of `pcm`. Each call is resampled by
// itself.
bool CalPhpAFprints(PhpAFprinter* handle, int16_t* pcm, int count, int channels, int sample_rate,
                    uint32_t* out, uint32_t* hash_count);
void DestroyPhpAFprinter(PhpAFprinter* handle);
}
