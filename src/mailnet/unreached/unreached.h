// Nothing calls this operation yet: a mail as a request to a mail-sending service. `smtp_client.h`
// declares it.
#pragma once
