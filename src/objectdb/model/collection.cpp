#include "objectdb/model/collection.h"

#include "foundation/exception.h"

bool HIterator::HasNext() { return false; }
HObject* HIterator::Next() { throw HToolsException(1); }

int32_t HCollection::GetCount() { return 0; }
bool HCollection::IsEmpty() { return true; }
bool HCollection::Add(HObject*) { return false; }
bool HCollection::AddHead(HObject*) { return false; }
bool HCollection::AddTail(HObject*) { return false; }
bool HCollection::AddLink(HObject*) { return false; }
bool HCollection::RemoveByOID(uint32_t) { return false; }
bool HCollection::Remove(HObject*) { return false; }
bool HCollection::RemoveHead() { return false; }
bool HCollection::RemoveTail() { return false; }
void HCollection::RemoveAll() {}
bool HCollection::Detach(HObject*) { return false; }
bool HCollection::ContainsOID(uint32_t) { return false; }
bool HCollection::Contains(HObject*) { return false; }
HObject* HCollection::GetByOID(uint32_t) { return nullptr; }
HObject* HCollection::GetHead() { return nullptr; }
HObject* HCollection::GetTail() { return nullptr; }
bool HCollection::SetOrder(const std::vector<uint32_t>&) { return false; }
bool HCollection::MoveUp(uint32_t) { return false; }
bool HCollection::MoveDown(uint32_t) { return false; }
bool HCollection::MoveToHead(uint32_t) { return false; }
bool HCollection::MoveToTail(uint32_t) { return false; }
