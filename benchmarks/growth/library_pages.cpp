/*
 * Measures the pages and edits of a library of orders that is joined to a second library of
 * customers and also serves as a task list. Design makes the fields, the relation, the view and
 * the access rights, and hands their ids on in Orders; Enter then fills in the records. Prepare
 * aims its figures at the middle record, and wraps those that grow with the number of records in
 * Linear. The reads from the middle look at records from there upwards and the edits work
 * downwards from it, so neither disturbs the other.
 */
#include <algorithm>
#include <array>
#include <stdexcept>

#include "dbapp/core/access/access_list.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "dbapp/schema/test_library.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/schema/views/view_changes.h"
#include "dbapp/values/relations/relation_changes.h"
#include "growth.h"

using namespace test_library;
#include "server/system.h"

namespace {

constexpr int32_t kPerRequest = 5000;
constexpr int32_t kCustomers = 200;

// Orders with a code each and the city of their customer, who is a record of another library. They
// are tasks too, all of them hanako's and a third of them done. She has entered them and reads only
// her own; taro reads all.
struct Orders {
  // Ids, all 0 until Design sets them. The later steps take them from here instead of looking the
  // fields up by name.
  uint32_t library = 0;
  uint32_t view = 0;
  uint32_t code = 0, customer = 0, status = 0, worker = 0;
};

// Names repeat after 200: orders 1 and 201 both belong to n001. AddCustomers and Enter both use
// this function, so each order's key has a customer to match.
HString NameCustomer(int32_t number) { return HString::Formatted("n%03ld", number % kCustomers); }
// Padded to six digits, so that sorting by text is sorting by number for every count used here.
HString NameOrder(int32_t number) { return HString::Formatted("c%06ld", number); }
HString GetStatus(int32_t number) {
  // Orders 3, 4 and 5 are new, open and done. The texts must match those given to SetTaskStatuses.
  return std::array{"new", "open", "done"}[static_cast<size_t>(number) % 3];
}

// Answers the Relation field.
uint32_t AddCustomers(const Orders& orders) {
  const uint32_t customers = MakeLibrary("Customers");
  const uint32_t name = CreateField(customers, Form("Type=String&Name=Name&Sort=1"));
  const uint32_t city = CreateField(customers, Form("Type=String&Name=City"));
  for (int32_t number = 0; number < kCustomers; ++number) {
    // All customers share one city, so the record's page can be expected to show "Kobe" whichever
    // order it is about.
    AddRecord(customers, {{name, NameCustomer(number)}, {city, "Kobe"}});
  }
  // Joins an order to a customer by text: the order's customer field is compared with the name
  // field of the other library.
  const uint32_t relation = AddFieldRelation(orders.library, {.name = "Customer",
                                                              .key_field = orders.customer,
                                                              .related_library = customers,
                                                              .related_key_field = name});
  return CreateField(orders.library,
                     Form("Type=Relation&Name=City&RLID=%lu&RFID=%lu", relation, city));
}

Orders Design(const Installation& site) {
  Orders orders;
  const uint32_t library = orders.library = MakeLibrary();
  orders.code = CreateField(library, Form("Type=String&Name=Code&Sort=1"));
  orders.customer = CreateField(library, Form("Type=String&Name=Customer"));
  orders.status = CreateField(library, Form("Type=Select&Name=Status&Sort=1"));
  orders.worker = CreateField(library, Form("Type=User&Name=Worker&Sort=1"));
  // Must come after the library and its customer field are made, because AddCustomers reads both
  // ids from orders.
  const uint32_t city = AddCustomers(orders);

  orders.view = CreateLibraryView(library, "List");
  HTarget& root = GetLibraryRoot(library);
  for (const uint32_t column : {orders.code, orders.customer, city, orders.status}) {
    AddViewColumn(root, GetLibraryView(root, orders.view), column);
  }
  ConfigureTask(library,
                {.worker = orders.worker, .status = orders.status, .subject = orders.code});
  SetTaskStatuses(library, "new\nopen", "done");
  SetTaskWorkers(library, std::array{site.GetUserId("hanako")});
  // Everyone is shut out first; then taro gets the whole library, and a creator her own records.
  // That is what makes the same list a different request for hanako.
  SetLibraryAccessEntry(library, "All", 0);
  SetLibraryAccessEntry(library, site.GetUserId("taro"), HDBRights::kReadWrite);
  SetLibraryAccessEntry(library, "Creator", HDBRights::kReadWrite);
  return orders;
}

// One a minute, up to now. Records of the same second would be equal keys in the index of changes.
void Enter(Installation& site, const Orders& orders, int32_t count) {
  // Taken once for all batches, so that the steps of a minute stay even however long the filling
  // takes.
  const int32_t now = CurrentTimeStamp();
  for (int32_t number = 1; number <= count;) {
    site.Post("hanako", [&] {
      // Numbers run from 1 to count, hence the exclusive end of count + 1: a count of 200 ends at
      // 201. Prepare uses the same number as RID and in the order's code, so the order of entry
      // matters.
      for (const int32_t end = std::min(number + kPerRequest, count + 1); number < end; ++number) {
        // The last record gets the present time and the first of 200 a time 199 minutes earlier.
        GetCurrentSystem().SetTimeStamp(now - (count - number) * 60);
        AddRecord(orders.library, {{orders.code, NameOrder(number)},
                                   {orders.customer, NameCustomer(number)},
                                   {orders.status, GetStatus(number)},
                                   {orders.worker, "hanako"}});
      }
    });
  }
}

Figure Get(const Installation& site, const char* account, const char* name, const HString& query,
           const HString& shown) {
  return GetPage(site, account, name, query.GetText(), shown.GetText());
}

// The two requests of an edit, each time of the next record down: one that has just been changed
// lies at the end of its equal keys, where it is found at once.
Figure Save(const Installation& site, const char* name, const Orders& orders, int32_t number,
            uint32_t field, HString (*make_value)(int32_t number)) {
  Phone phone(site);
  phone.LogIn("taro");
  // The closure keeps its own phone and number. From a middle of 100, the 31 runs edit records 99
  // down to 69; the number must not get down to 0, so the smaller count may not be much lower.
  return {name, [=]() mutable {
            --number;
            // IFID names the field that is edited, and the same id is then the name of the
            // argument with its new value.
            const HString save =
                HString::Formatted("Save=1&IFID=%lu&%lu=%s", field, field, make_value(number));
            // Begin takes the lock that the save needs, so the order is fixed.
            for (const HString& values : {HString("Begin=1"), save}) {
              const HString form = HString::Formatted("p=db/edit&r=Plexon&DID=%lu&RID=%ld&%s",
                                                      orders.library, number, values);
              // A successful step answers with a redirect; any other status ends the measurement
              // with the form as its message.
              if (phone.Send("POST", form.GetText()).status != 302) {
                throw std::runtime_error(form.GetText());
              }
            }
          }};
}

// Takes and returns the figure by value, so that it can be marked inside the list that Prepare
// returns.
Figure Linear(Figure figure) {
  figure.is_linear = true;
  return figure;
}

std::vector<Figure> Prepare(Installation& site, int32_t count) {
  const Orders orders = site.Post("taro", [&] { return Design(site); });
  Enter(site, orders, count);

  const int32_t middle = count / 2;
  const HString list = HString::Formatted("p=db/list&DID=%lu&VID=%lu", orders.library, orders.view);
  // The list needs the OID beside the record number, to find its place among records with equal
  // keys.
  const uint32_t middle_id = site.Get("taro", [&] {
    return dbapp::GetRecord(GetLibraryRoot(orders.library), static_cast<uint32_t>(middle)).GetOID();
  });
  const auto from_middle = [&](uint32_t field) {
    return list + HString::Formatted("&Sort=%lu&Head=%ld&HID=%lu", field, middle, middle_id);
  };
  // The last of 20 rows that begin at the middle, c000119 for a count of 200. Seeing it shows that
  // the whole page was drawn.
  const HString twentieth = NameOrder(middle + 19);
  // The edit of the code turns c000099 into c000099a, a real change that keeps its place in the
  // order. The edit of the status takes the next order's one, so record 99 goes from new to open
  // and changes its key. Among equal statuses the neighbours are three numbers apart, so there
  // only the first row is looked for.
  return {Get(site, "taro", "20 rows from the middle", from_middle(orders.code), twentieth),
          Get(site, "hanako", "the same of one's own records", from_middle(orders.code), twentieth),
          Get(site, "taro", "a record's page",
              HString::Formatted("p=db/record&DID=%lu&RID=%ld", orders.library, middle), "Kobe"),
          Save(site, "locking and saving a record", orders, middle, orders.code,
               [](int32_t number) { return NameOrder(number) + "a"; }),
          Linear(Get(site, "taro", "20 rows among equal keys", from_middle(orders.status),
                     NameOrder(middle))),
          Linear(Save(site, "an edit among equal keys", orders, middle, orders.status,
                      [](int32_t number) { return GetStatus(number + 1); })),
          Linear(Get(site, "taro", "a quick search with one hit",
                     list + HString::Formatted("&Sort=%lu&Text=%s", orders.code, NameOrder(1)),
                     "RID=1")),
          Linear(Get(site, "hanako", "counting tasks", "p=db/tasks", "Orders"))};
}

const bool kAdded = AddGrowth({"library_pages", 200, 200000, Prepare});

}  // namespace
