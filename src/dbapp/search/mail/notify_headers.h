// The header lines by which installations recognise each other's notification mails:
//
//   X-Tarvex-Notify-App-Name, -App-Ver, -App-URL, -App-UniqueID, -Date, -Name   what is announced
//   X-Tarvex-Notify-Digest   MD5 of these values as they travel, each followed by "-", and a phrase
//
// Only those who share the phrase can make or verify a digest.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/string.h"

class COutgoingMessage;

namespace dbapp {

inline constexpr char kNotifyAppName[] = "Tarvex Plexon";

// Their names, without "X-".
inline constexpr char kAppNameHeader[] = "Tarvex-Notify-App-Name";
inline constexpr char kAppVersionHeader[] = "Tarvex-Notify-App-Ver";
inline constexpr char kAppUrlHeader[] = "Tarvex-Notify-App-URL";
inline constexpr char kUniqueIdHeader[] = "Tarvex-Notify-App-UniqueID";
inline constexpr char kNotifyDateHeader[] = "Tarvex-Notify-Date";
inline constexpr char kSenderNameHeader[] = "Tarvex-Notify-Name";
inline constexpr char kDigestHeader[] = "Tarvex-Notify-Digest";

// Gives an installation without a phrase one, sealed in "_NotifyPhrase" of its mail settings: that
// of the environment variable NOTIFY_PHRASE, else 41 random characters. "Config" must be open for
// writing.
void EnsureNotifyPhrase();

// The digest of the values, which are joined by "-"; empty in an installation without a phrase.
HString MakeNotifyDigest(std::string_view joined_values);
// Appends a header's value as it travels, folds included, to the joined ones.
void AddToDigestSource(HString& joined_values, std::string_view value);

// As many whole characters of UTF-8 text as that many bytes hold.
std::string_view CutToBytes(std::string_view text, size_t bytes);

}  // namespace dbapp

class HMailHeaderCreator {
 public:
  explicit HMailHeaderCreator(COutgoingMessage& message) : message_(message) {}

  // Adds "X-name" with the first 127 bytes of the value. False, with nothing added and nothing
  // digested, for an empty name or value and for what the message refuses.
  bool AddHeader(std::string_view name, std::string_view value);
  bool AddDateHeader(int32_t time_stamp);
  bool AddDateHeaderText(std::string_view text) {
    return AddHeader(dbapp::kNotifyDateHeader, text);
  }
  // Comes last. False in an installation without a phrase, whose mails have no digest.
  bool AddDigestHeader();

 private:
  COutgoingMessage& message_;
  HString digest_source_;
};
