#include <algorithm>
#include <cstdio>

#include "apps/address/books.h"
#include "apps/address/editing/companies.h"
#include "apps/address/editing/persons.h"
#include "growth.h"
#include "support/processes.h"

namespace {

using namespace AddressLogic;

constexpr int32_t kPersonsPerCompany = 9;
constexpr int32_t kCardsPerRequest = 10000;

// Half of all readings lie in the row of か, so that its pages are full with few cards too.
HString MakeReading(int32_t number) {
  constexpr const char* kKana[] = {"あ", "か", "さ", "き", "た", "く", "な", "け", "わ", "こ"};
  HString reading;
  for (int place = 0; place < 6; ++place, number /= 10) reading += kKana[number % 10];
  return reading;
}

// Answers the id of its last person.
uint32_t AddCompanyWithPersons(uint32_t book_id, int32_t number) {
  HProperties form;
  form.SetValue("CompanyName", HString::Formatted("Company %ld", number));
  form.SetValue("CompanyYomi", MakeReading(number));
  const uint32_t company_id = CreateCompanyFromArguments(book_id, {form});
  uint32_t person_id = 0;
  for (int32_t i = number + 1; i <= number + kPersonsPerCompany; ++i) {
    form.SetValue("LastName", HString::Formatted("Person %ld", i));
    form.SetValue("LastYomi", MakeReading(i));
    form.SetValue("Mail", HString::Formatted("person%ld@x.example", i));
    person_id = CreatePersonFromArguments({book_id, company_id}, {form});
  }
  return person_id;
}

// What passes over thousands of cards takes its time, but must not keep them.
Figure WalkManyCards(const Installation& site, int32_t count, const std::string& name,
                     const std::string& query) {
  Phone phone(site);
  phone.LogIn("taro");
  RunningProgram program = phone.Start("GET", query);
  program.Wait();
  std::fprintf(stderr, "address: %s with %d cards: %lld KB at most\n", name.c_str(), count,
               static_cast<long long>(program.GetPeakKilobytes()));
  Figure figure = GetPage(site, "taro", name, query, "Person 1");
  figure.is_linear = true;
  return figure;
}

std::vector<Figure> Prepare(Installation& site, int32_t count) {
  uint32_t book_id = 0, person_id = 0;
  site.Post("taro", [&] { person_id = AddCompanyWithPersons(book_id = AddBook("Small"), 0); });
  // In a process of its own: the peak of a program counts the memory of whoever starts it.
  RunInParallel(1, [&](int) {
    for (int32_t number = kPersonsPerCompany + 1; number < count;) {
      site.Post("taro", [&] {
        const int32_t end = std::min(count, number + kCardsPerRequest);
        for (; number < end; number += kPersonsPerCompany + 1) AddCompanyWithPersons(0, number);
      });
    }
  });
  return {
      GetPage(site, "taro", "a row of kana", "p=address/persons&BID=0&Head=2", "次のページ"),
      GetPage(site, "taro", "its last page", "p=address/persons&BID=0&Head=2&First=-1",
              "前のページ"),
      GetPage(site, "taro", "a card", "p=address/person&ID=" + std::to_string(person_id),
              "Company 0"),
      WalkManyCards(site, count, "a search", "p=address/persons&BID=-1&Word=person1%40"),
      WalkManyCards(site, count, "a small book",
                    "p=address/persons&BID=" + std::to_string(book_id)),
  };
}

const bool kAdded = AddGrowth({"address", 200, 200000, Prepare});

}  // namespace
