#pragma once

#include "foundation/text/string.h"
#include "objectdb/model/object.h"

// What kind of file a name stands for. Pages set the property "FileName" and read "Type", "SubType"
// and "Ext"; before a name is set there is nothing to read.
class HMIMEFile : public HObject {
 public:
  // The text after the last "." decides. An unknown or missing one is "application/octet-stream"
  // without an extension.
  void SetFileName(const HString& name);

  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;

  const HString& GetMainType() const { return main_type_; }
  const HString& GetSubType() const { return subtype_; }
  const HString& GetExtension() const { return extension_; }
  // "image/jpeg"
  HString GetType() const { return main_type_ + "/" + subtype_.GetText(); }
  // Whether a browser may show such a file by itself: it cannot run anything in the name of this
  // site then.
  bool IsSafeToShow() const;

 private:
  bool has_file_name_ = false;
  HString main_type_;
  HString subtype_;
  HString extension_;
};

// The usual extension of files of that type, such as "jpg" for "image/jpeg"; empty for an unknown
// one.
HString FindExtension(std::string_view type);

// The head line that makes a browser show or save a file under its name. Names beyond ASCII are
// written twice, for browsers of today and for phones.
HString MakeContentDisposition(const char* disposition, const HString& file_name);
