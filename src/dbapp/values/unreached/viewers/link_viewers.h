// The viewers of values that lead somewhere else. An address with a scheme that the installation
// does not allow is shown as a text, never as a link or an image.
#pragma once

#include <cstdint>

#include "dbapp/core/fields/field_type.h"
#include "dbapp/values/unreached/viewers/markup.h"
#include "dbapp/values/unreached/viewers/value_viewer.h"

class HDBField;

// A link, which reads as its alias when the field has aliases and the record has one.
class HDBURLValueViewer : public dbapp::FilledValueViewer {
 public:
  explicit HDBURLValueViewer(HDBURLValueGetter& getter) : FilledValueViewer(getter), url_(getter) {}

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;

 private:
  HDBURLValueGetter& url_;
};

// The image at an address. A click opens it, in a lightbox where the page has one.
class HDBImageValueViewer : public dbapp::FilledValueViewer {
 public:
  // `format` is the column's, or null.
  HDBImageValueViewer(HDBValueGetter& getter, HDBField& field, HDBField& settings, HObject* format);

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;

 private:
  uint32_t field_;
  dbapp::markup::ThumbnailSize size_;
};

// A company or a shared file, with its icon and a link to its page; for print its name alone. One
// that the visitor may not read gives a notice, and one that is gone gives nothing at all.
class HDBApplicationValueViewer : public dbapp::FilledValueViewer {
 public:
  HDBApplicationValueViewer(HDBValueGetter& getter, HDBField& field);

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;

 private:
  void WriteLink(const HString& address, const HString& label) const;

  HDBFieldType type_;
};
