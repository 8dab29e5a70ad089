// The viewers of dates, times and spans.
#pragma once

#include "dbapp/core/text/span_text.h"
#include "dbapp/values/unreached/viewers/time_formats.h"
#include "dbapp/values/unreached/viewers/value_viewer.h"

namespace dbapp {

enum class Seconds { kHidden, kShown };

// A viewer that writes in the form that a format names.
class MomentViewer : public FilledValueViewer {
 public:
  MomentViewer(HDBValueGetter& getter, const HDBDateTimeValueFormat& format,
               Seconds seconds = Seconds::kHidden)
      : FilledValueViewer(getter), format_(format), seconds_(seconds) {}

 protected:
  HString GetFormatCode() const { return format_.GetFormatCode(); }
  bool ShowsSeconds() const { return seconds_ == Seconds::kShown; }

 private:
  const HDBDateTimeValueFormat& format_;
  Seconds seconds_;
};

}  // namespace dbapp

class HDBDateValueViewer : public dbapp::MomentViewer {
 public:
  using MomentViewer::MomentViewer;

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;
};

class HDBTimeValueViewer : public dbapp::MomentViewer {
 public:
  using MomentViewer::MomentViewer;

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;
};

class HDBDateTimeValueViewer : public dbapp::MomentViewer {
 public:
  using MomentViewer::MomentViewer;

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;
};

// The day of a calendar view: "5月 5日 (日)".
class HDBCalendarKeyValueViewer : public dbapp::FilledValueViewer {
 public:
  using FilledValueViewer::FilledValueViewer;

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;
};

// These two write a span in the units and the "ViewFormat" of the field.
class HDBTimeSpanValueViewer : public dbapp::FilledValueViewer {
 public:
  HDBTimeSpanValueViewer(HDBValueGetter& getter, HDBField& settings);

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;

 private:
  TimeSpanUnits units_;
  HString format_;
};

class HDBDateSpanValueViewer : public dbapp::FilledValueViewer {
 public:
  HDBDateSpanValueViewer(HDBValueGetter& getter, HDBField& settings);

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;

 private:
  DateSpanUnits units_;
  HString format_;
};

// A calculated date, time or span. A record without a result asks to check the field's settings.
class HDBTimeCalcValueViewer : public HDBRecordValueViewer {
 public:
  // `inner` writes the kind of value that is calculated; it is null when there is no such kind.
  HDBTimeCalcValueViewer(HDBCalculateValueGetter& getter,
                         std::unique_ptr<HDBRecordValueViewer> inner)
      : HDBRecordValueViewer(getter), calculation_(getter), inner_(std::move(inner)) {}

  void WriteValue(HRecord& record) override;

 private:
  HDBCalculateValueGetter& calculation_;
  std::unique_ptr<HDBRecordValueViewer> inner_;
};
