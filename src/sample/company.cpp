#include <filesystem>
#include <stdexcept>

#include "objectdb/model/collection.h"
#include "sample/sample.h"
#include "server/named_objects.h"

namespace sample {

void MakeCompany(const std::string& directory, bool with_markup) {
  if (!std::filesystem::exists(directory + "/xn5p")) {
    throw std::runtime_error(directory + " is no installation");
  }
  Company company(std::filesystem::absolute(directory), with_markup);
  company.Administer([] {
    if (!AsCollection(GetUsersObject())->IsEmpty()) {
      throw std::runtime_error("the installation has users already");
    }
  });
  // In the order of the layers: each may use what those before it have entered.
  AddPeople(company);
  AddSharedFiles(company);
  AddToDos(company);
  AddProfiles(company);
  AddAddressBook(company);
  AddMessages(company);
  AddWorkFlow(company);
  AddProjects(company);
  AddSchedule(company);
  AddReports(company);
  AddLibraries(company);
  // It takes in the alerts that all others have left.
  AddNotifications(company);
  // Last: once there are accounts and servers, the others would send mail.
  AddMail(company);
}

}  // namespace sample
