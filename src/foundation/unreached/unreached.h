// Nothing calls these operations yet: questions to an XML text.
#pragma once
