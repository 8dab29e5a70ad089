#pragma once

#include <cstdint>

#include "foundation/values/date_time.h"
#include "foundation/values/value.h"

class HArgs;
class HIterator;
class HObject;

// Stored objects under keys. Whether equal keys may stand side by side is the class's choice. An
// operation that a class does not offer answers false or null and changes nothing.
class HMap {
 public:
  virtual ~HMap() = default;

  // Takes a new object in and owns it from then on.
  virtual bool Add(const HValue& key, HObject* object);
  // Removes one entry with its object.
  virtual bool Remove(const HValue& key, uint32_t oid);
  virtual bool RemoveByKey(const HValue& key);
  virtual void RemoveAll();

  virtual bool Contains(const HValue& key, uint32_t oid);
  virtual bool ContainsKey(const HValue& key);
  virtual HObject* GetObject(const HValue& key, uint32_t oid);
  // What the map has for the key: the object where keys are unique, elsewhere a collection of the
  // entries. Null when there is nothing.
  virtual HObject* Seek(const HValue& key);

  virtual bool ChangeKey(const HValue& old_key, uint32_t oid, const HValue& new_key);
  // Starts the map's one walk over all entries.
  virtual HIterator* GetIterator() = 0;

  // Enters an object that is stored already and keeps its owner.
  virtual bool AddLink(const HValue& key, HObject* object);
  // Takes an entry out and leaves its object stored.
  virtual bool Detach(const HValue& key, HObject* object);
};

// A map whose entries cover stretches of days. Only the schedule's maps offer these operations. The
// values of an event are an argument list: its first and last moment, or its date, times and
// repetition.
class HCalendar : public HMap {
 public:
  virtual bool AddRange(const HArgs& values, HObject* object);
  virtual bool ChangeRange(const HDate& date, uint32_t oid, const HArgs& values);
  virtual bool CheckConflict(const HArgs& values);
  virtual bool SetRepeatLimit(const HDate& date, uint32_t oid, const HDate& limit);
  virtual bool AddExceptionDate(const HDate& date, uint32_t oid, const HDate& exception);
  virtual bool RemoveEndedBefore(const HDate& date);
  virtual bool LinkRange(const HArgs& values, HObject* object);
  virtual bool CopyExceptionDates(const HDate& date, uint32_t oid, const HDate& from,
                                  const HDate& to, HObject* target);
  virtual bool PruneExceptionDates(const HDate& date, uint32_t oid);
};
