#include "mobile/start_up.h"

int main(int argument_count, char** arguments) {
  return MobileEntryPoint(argument_count, arguments);
}
