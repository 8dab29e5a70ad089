#include <gtest/gtest.h>

#include <cstdlib>

#include "web_pages.h"

// The tests, and also the program that a web server starts for the requests of some of them.
int main(int argument_count, char** arguments) {
  if (std::getenv("GATEWAY_INTERFACE")) {
    ServeHere(std::getenv("USER_DIRECTORY"), kWebPages);
    return 0;
  }
  testing::InitGoogleTest(&argument_count, arguments);
  return RUN_ALL_TESTS();
}
