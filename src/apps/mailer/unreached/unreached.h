// No page or job calls these operations yet: the mails that bring a new phone its log-in address
// and its settings.
#pragma once
