#include "objectdb/stores/transaction_connection.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "objectdb/model/class_registry.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/sqlite_database.h"
#include "temporary_folder.h"

namespace {

TEST(TransactionConnection, LivesAsLongAsARequest) {
  RegisterObjectDatabaseClasses();
  TemporaryFolder folder;
  const std::string file = folder / "transaction/" + std::to_string(getpid());
  std::filesystem::create_directory(folder / "transaction");
  std::ofstream(file) << "left by a killed process of the same number";
  std::ofstream(file + "-mj0A1B2C9DE") << "still needed";

  PrepareTransactionDatabase(folder / "transaction", folder / "tmp");
  EXPECT_TRUE(std::filesystem::is_directory(folder / "tmp"));
  EXPECT_FALSE(std::filesystem::exists(file));
  HSQLiteDatabase store;
  ASSERT_TRUE(store.Create(folder / "a", HDatabase::kReadWrite));
  store.Close();
  EXPECT_FALSE(std::filesystem::exists(file));
  ASSERT_TRUE(
      store.Open(folder / "a", HDatabase::kReadWrite, nullptr, 0, GetTransactionDatabase()));
  EXPECT_TRUE(std::filesystem::exists(file));
  store.GetRoot()->SetPropertyLong("N", 1);
  EXPECT_TRUE(store.Commit());

  // A request that ends without closing its stores has failed.
  DiscardOpenSQLiteDatabase();
  EXPECT_FALSE(store.IsOpen());
  EXPECT_EQ(GetTransactionDatabase(), nullptr);
  EXPECT_FALSE(std::filesystem::exists(file));
  EXPECT_TRUE(std::filesystem::exists(file + "-mj0A1B2C9DE"));
  ASSERT_TRUE(store.Open(folder / "a", HDatabase::kReadOnly));
  EXPECT_EQ(store.GetRoot()->GetProperty("N"), HValue());
}

}  // namespace
