#include "mobile/local_request.h"

#include "commands/command.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/page_state.h"
#include "foundation/text/query.h"
#include "mobile/mobile_server.h"
#include "mobile/start_up.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/stores/transaction_connection.h"
#include "server/answer.h"
#include "server/arguments.h"
#include "server/mime_types.h"
#include "server/paths.h"
#include "server/server_context.h"
#include "server/uploads.h"

namespace {

// Leaves the process as it found it, so that the next request begins as a new process would.
class RequestScope {
 public:
  explicit RequestScope(int32_t time_stamp) { StopClock(time_stamp); }
  ~RequestScope() {
    ResetPageState();
    HCGIArgs::GetInstance().RemoveAll();
    HMultiPart::GetInstance().RemoveAll();
    HAnswer::GetInstance() = HAnswer();
    HSQLiteDatabase::SetFinalCommitPhase(false);
    StopClock(0);
    SetClockOffset(0);
  }
};

class LocalServer : public HMobileServer {
 public:
  explicit LocalServer(const LocalRequest& request) : directory_(request.directory) {
    SetMethod(request.method);
    LoadSettings();
    PrepareTransactionDatabase(GetTransactionDirectory(), GetTempDirectory());
    FinishKilledRequests();
    GetSystem().SetLoginUser(request.user_id);
  }

  void InitUserDirectory() override {
    user_directory_setting_ = directory_;
    HGeneralServer::InitUserDirectory();
  }

  void Serve(const std::function<void()>& work) {
    try {
      work();
      FinishRequest();
    } catch (...) {
      CloseSystem();
      EndRequest();
      throw;
    }
    EndRequest();
  }

 private:
  HString directory_;
  HServerContext context_{*this};
};

}  // namespace

void RunLocalRequest(const LocalRequest& request, const std::function<void()>& work) {
  const PersistentClassRegisters registers;
  const RequestScope scope(request.time_stamp);
  LocalServer(request).Serve(work);
}

void AddArguments(std::initializer_list<RequestArgument> arguments) {
  for (const auto& [name, value] : arguments) HCGIArgs::GetInstance().AddValue(name, value);
}

void AddArguments(std::string_view query) {
  for (const QueryPair& pair : SplitQuery(query)) {
    HCGIArgs::GetInstance().AddValue(pair.DecodeName().GetText(),
                                     ParseArgument(pair.DecodeValue()));
  }
}

void AddUpload(const HString& field, const HString& file_name, std::string_view bytes) {
  HMIMEFile type;
  type.SetFileName(file_name);
  HMultiPart& uploads = HMultiPart::GetInstance();
  uploads.AddFile(field, file_name, type.GetType()).Append(bytes);
  uploads.FinishFile();
}

HValue CallCommand(const char* command, const char* method,
                   std::initializer_list<HValue> arguments) {
  HObject* object = FindCommand(command);
  if (!object) throw HServerException(kErrorObjectMissing);
  return object->CallMethod(method, HArgs(arguments));
}
