#pragma once

#include <cstdint>
#include <deque>
#include <functional>

#include "objectdb/model/collection.h"
#include "objectdb/search/page_cutter.h"
#include "objectdb/search/search.h"
#include "objectdb/trees/map_walk.h"

class HFolder;
class HTimeStampMap;

// What a search has found. Pages read three children, and "ElementType":
//
//                       "HitElement"   "HitParent"   "HitFollow"   "ElementType"
//   an element          the element                                its own
//   a follow            the follow     the element                 "Follow"
//   without "IFLW"      the element                  the follow    its own
class HMyFolderHit : public HObject {
 public:
  HMyFolderHit(HObject* element, HObject* parent, HObject* follow)
      : element_(element), parent_(parent), follow_(follow) {}

  // HServerException 10204 for the type of a hit without an element.
  HValue GetProperty(const char* name) override;
  HObject* GetObject(const char* name) override;

 private:
  HObjectPointer element_;
  HObjectPointer parent_;
  HObjectPointer follow_;
};

// A search for text in the login user's folders, a page of hits at a time: Inbox, Sent, Unsent, his
// own folders, the trash. It runs once, when a page first asks for a result. "SearchItems" names
// the fields: "SB" the subject, "DT" the text with the follows, "FR" the writer, "TO" the
// receivers. Pages set "SearchText" and:
//
//   "MS", "MM"              whether messages and memos are searched; "Unread" only unread messages
//   "FID", "SubFolder" (1)  only that folder, and whether with those below it
//   "ElementMode"           all elements as one list, by their creation
//   "WN" (1), "Reverse"     a folder's elements by change or by creation; the oldest first
//   "IFLW" (1)              each matching follow is a hit of its own
//   "NoContents", "NoFollow"   "DT" leaves out the elements' texts, or the follows
//   "SearchNum" (1000)      the most elements to look at, those before the page too; 0 for all
//   "From"                  how many elements earlier requests have looked at, which are left out
//   "Rows", "HFID", "Head"  the length of the page, and the folder and position at which it begins
//
// They read "Size", and where the pages around begin: "PFID" and "Prev", "NFID" and "Next", with
// the position -1 where there is none. Where "SearchNum" has ended the search, "Rest" is the "From"
// with which another request goes on, and else 0. "IsPartial" tells that the store of some messages
// is away, of which only what the folders keep was searched. In a folder each element takes one
// position and, with "IFLW", each follow that is searched.
class HMyFolderSearchCollection : public HObject,
                                  public HCollection,
                                  public HIterator,
                                  public HSearch {
 public:
  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  // "Head", "HFID", "From", "SearchNum" and "Rows" begin the search anew, as RemoveAll does.
  void SetProperty(const char* name, const HValue& value) override;
  void PutProperty(const char* name, const HValue& value) override { SetProperty(name, value); }
  HObject* GetObject(const char* name) override;

  // HServerException 101.
  bool Add(HObject* object) override;
  bool AddTail(HObject* object) override { return Add(object); }
  void RemoveAll() override;

  HIterator* GetIterator() override;
  bool HasNext() override { return next_hit_ < hits_.size(); }
  // HInvalidArgumentException past the last hit.
  HObject* Next() override;

 protected:
  bool MatchProperty(HObject* object, const HString& field, const HString& word) override;

 private:
  struct Place {
    int32_t folder = 0;
    int32_t position = -1;
  };

  void Run();
  bool IsOver() const { return has_rest_ || cutter_.IsDone(); }
  HWalkOrder GetOrder() const {
    return oldest_first_ ? HWalkOrder::kOldestFirst : HWalkOrder::kNewestFirst;
  }
  void SearchFolder(HFolder* folder);
  void SearchList(HTimeStampMap* list, int32_t folder_id);
  // Reads from the message behind the element that is searched. Once its store is away, it is not
  // asked again for this element: each attempt may wait.
  void ReadMessage(const std::function<void()>& read);
  // These move `place` on, and answer whether something has matched.
  bool SearchElement(HObject& element, Place& place);
  bool SearchFollows(HObject& element, Place& place);
  bool TakesPart(HObject& element) const;
  bool MatchElementField(HObject& element, const HString& field, const HString& word);
  bool MatchFollowData(HObject& follow);
  // A match lies before the page, on it, or is the first one behind it.
  void Note(const Place& place, HObject* element, HObject* parent, HObject* follow);

  bool in_messages_ = false;
  bool in_memos_ = false;
  bool unread_only_ = false;
  bool with_subfolders_ = true;
  bool as_one_list_ = false;
  bool by_change_ = true;
  bool oldest_first_ = false;
  bool follows_are_hits_ = true;
  bool without_contents_ = false;
  bool without_follows_ = false;
  int32_t folder_id_ = 0;
  int32_t rows_ = 0;
  int32_t most_examined_ = 1000;
  int32_t examined_before_ = 0;
  int32_t head_folder_ = 0;
  int32_t head_position_ = -1;

  bool has_run_ = false;
  bool is_partial_ = false;
  bool is_message_away_ = false;
  bool is_in_follows_ = false;
  // Whether the walk has come to the folder in which the page begins.
  bool has_reached_head_folder_ = false;
  int32_t passed_over_ = 0;
  int32_t examined_ = 0;
  // Whether there are elements that this search may not look at any more.
  bool has_rest_ = false;
  PageCutter<Place> cutter_{0};
  std::deque<HMyFolderHit> hits_;
  size_t next_hit_ = 0;
};

// The page's one search.
HMyFolderSearchCollection& GetPersonalFolderSearch();
