#include "server/sent_arguments.h"

std::vector<uint32_t> GetSentIds(const char* name, HCGIArgs& arguments) {
  HDWordArray ids;
  CollectArgIDs(name, arguments, ids);
  return {ids.begin(), ids.end()};
}
