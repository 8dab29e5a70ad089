#pragma once

#include <cstdint>
#include <optional>

#include "foundation/values/vector.h"
#include "objectdb/trees/btree_calendar.h"

class HBannerMap;

// An entry of a banner map as pages see it: its object, with "SetDate" and "EndDate". Sought on its
// first day or on the first day of the view, it also tells the "Span" of days that it covers there.
class HBannerWrapper final : public HObject {
 public:
  explicit HBannerWrapper(HBannerMap& owner) : owner_(owner) {}

  void SetEntry(const HBannerItem& item, const HDate& day) { item_ = item, day_ = day; }

  uint32_t GetOID() const override { return GetEntryObject() ? item_.oid : 0; }
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;

 private:
  HObject* GetEntryObject() const;

  HBannerMap& owner_;
  HBannerItem item_;
  HDate day_;
};

// Objects over stretches of days, at most one on any day: the holidays. Any day of its stretch
// finds an entry, and the map's one wrapper shows it. Pages set "SetDate" and "Days", their view.
//
// A new stretch raises kErrorBadDate for a date that is not valid, kErrorEndBeforeStart for an end
// before the start, and kErrorDayTaken for a day that is taken.
class HBannerMap : public HBTreeCalendar<HBannerItem> {
 public:
  static constexpr char kClassName[] = "BannerMap";

  using HBTreeCalendar::HBTreeCalendar;
  const char* GetClassName() const override { return kClassName; }
  void SetProperty(const char* name, const HValue& value) override;

  bool Add(const HValue& key, HObject* object) override { return AddRange({key, key}, object); }
  // The values are the first and the last day.
  bool AddRange(const HArgs& values, HObject* object) override;
  bool ChangeKey(const HValue& key, uint32_t oid, const HValue& new_key) override;
  bool ChangeRange(const HDate& day, uint32_t oid, const HArgs& values) override;
  bool RemoveByKey(const HValue& key) override;
  // False for an empty map.
  bool RemoveEndedBefore(const HDate& day) override;

  using HBTreeCalendar::GetObject;
  HObject* GetObject(const HValue& key, uint32_t oid) override;
  HObject* Seek(const HValue& key) override;
  HObject* GetItemObject(const HBannerItem& item) override { return Wrap(item, HDate()); }
  // No entry lies on the unset date.
  std::optional<HBannerItem> FindFirst(const HValue& key) override;

 protected:
  const char* GetNodeClass() const override { return HBannerNode::kClassName; }
  virtual void ValidateRange(const HDate& first, const HDate& last);
  virtual void AddBannerItem(const HDate& first, const HDate& last, HPersist& object);

 private:
  friend class HBannerWrapper;

  HObject* Wrap(const std::optional<HBannerItem>& item, const HDate& day);

  HDate view_start_;
  int32_t view_length_ = 7;
  HBannerWrapper wrapper_{*this};
};

// A user's anniversaries. They are entered in the year 0, a leap year, and sought in any year.
class HAnniversaryMap final : public HBannerMap {
 public:
  static constexpr char kClassName[] = "AnniversaryMap";

  static constexpr int32_t kYear = 0;

  using HBannerMap::HBannerMap;
  const char* GetClassName() const override { return kClassName; }
  HObject* Seek(const HValue& key) override;
};
