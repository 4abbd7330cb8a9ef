// libcurl as the network core's library passes it on, function by function.
//
// An option's value is a number or a pointer in one word; information of type
// long fills 64 bits.
#pragma once

#include <curl/curl.h>

#include <cstdint>

extern "C" {

char* CurlEscape(const char* text, int length);
char* CurlUnescape(const char* text, int length);
void CurlFree(void* memory);
CURLcode CurlGlobalInit(long flags);
void CurlGlobalCleanup();
CURL* CurlEasyInit();
void CurlEasyCleanup(CURL* handle);
CURLcode CurlEasyGetInfoL(CURL* handle, CURLINFO info, void* out);
CURLcode CurlEasyGetInfoD(CURL* handle, CURLINFO info, void* out);
CURLcode CurlEasySetOpt(CURL* handle, CURLoption option, intptr_t value);
CURLcode CurlEasySetOptWithNumber(CURL* handle, CURLoption option, intptr_t value);
CURLcode CurlEasySetOptWithString(CURL* handle, CURLoption option, intptr_t value);
CURLcode CurlEasySetWriteCallback(CURL* handle, CURLoption option, intptr_t value);
CURLcode CurlEasyPerform(CURL* handle);

}  // extern "C"
