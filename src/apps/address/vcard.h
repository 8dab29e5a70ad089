#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/text/string.h"
#include "objectdb/model/object.h"

class CMIMEEntity;

// One property of a vCard as it was read.
struct VCardLine {
  // With its parameters, without the words that tell encoding and type: "TEL;WORK;VOICE:".
  HString name;
  HString value;
  // As it stood there, in one line.
  HString raw;
  // Whether they protect what belongs to the value: from version 3.0 on.
  bool has_backslashes = false;
};

// An address card, as mails carry it: a vCard of any version, written as 2.1. Pages read and set
// its fields as properties: "VCardLastName", "VCardCompanyTel" and so on, after the names of Field.
class HVCard : public HObject {
 public:
  enum Field : size_t {
    kLastName,
    kFirstName,
    kLastYomi,
    kFirstYomi,
    kPersonalMail,
    kPersonalURL,
    kCompanyName,
    kCompanyYomi,
    kPostName1,
    kPostName2,
    kCompanyAddress,
    kCompanyMail,
    kCompanyURL,
    kCompanyTel,
    kCompanyFax,
    kCompanyMemo,
    kCompanyZip,
    kTitle,
    kMobileTel,
    kFieldCount,
  };

  HVCard() = default;
  // Reads the card of that part, which must outlive this object unless it held one.
  explicit HVCard(CMIMEEntity* source) : source_(source) { EnsureLoaded(); }

  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;

  // Reads the source unless that is done. False when there is none, or it holds no card.
  bool EnsureLoaded();
  // Reads the first card of the source. Never raises for what it finds: properties that it does not
  // know are passed over, and values that are not of their charset stay empty.
  bool Load();

  // Replaces the text by the card. Departments, title, postal code, the mobile number and the
  // personal web address are not written.
  void Write(HString& text) const;
  // Appends what follows a property's name. Values are Shift_JIS, quoted-printable, and don't name
  // their charset: receivers rely on that.
  static void WritePropertyValue(const HString& value, HString& text);

  // The piece of that number, from 0; empty when there are fewer. False, with `piece` as it was,
  // for an empty text.
  static bool GetField(int32_t index, const HString& text, HString& piece, char separator = ';');
  // Every CR LF becomes a backslash and "n".
  static void EscapeLineBreaks(HString& text) { text.Replace("\r\n", "\\n"); }

 private:
  // Fills the fields from the lines.
  void ReadProperties();
  void ReadNames();
  void ReadTelephones();
  // The first line of that property that has the parameter, if one is named; null for none.
  const VCardLine* FindLine(const char* property, const char* parameter = nullptr) const;
  static HString GetPiece(const VCardLine& line, int32_t index);
  void TakePiece(Field field, const VCardLine* line, int32_t index);
  void TakeText(Field field, const VCardLine* line);

  std::array<HString, kFieldCount> fields_;
  std::vector<VCardLine> lines_;
  bool is_loaded_ = false;
  CMIMEEntity* source_ = nullptr;
};
