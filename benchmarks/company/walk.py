"""walk.py BUILD INSTALLATION ACCOUNT...: the tests' walk over an installation of the sample company that was in use.

The accounts follow links; taro sends the forms too.
"""

import pathlib
import sys
import types

import walk_test  # takes BUILD from the arguments

site = types.SimpleNamespace(path=pathlib.Path(sys.argv[1]))
walks = [walk_test.walk(site, account) for account in sys.argv[2:]] + [walk_test.walk(site, "taro", with_forms=True)]
requests = [page.request for phone, _ in walks for page in phone.history]
missed = walk_test.list_pages() - {walk_test.page_name(request) for request in requests}
faults = [fault for _, found in walks for fault in found] + [f"{name} was not reached" for name in sorted(missed)]
print(f"the walk made {len(requests)} requests", *faults[:20], sep="\n")
sys.exit(bool(faults))
