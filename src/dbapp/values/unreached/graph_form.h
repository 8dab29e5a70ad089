#pragma once

#include "dbapp/schema/unreached/totals/graph.h"

// What the request says about a graph, for HDBGraph::SetFrom, which checks it:
//
//   Name, GT (its type), ST (how it is stacked), SID and Order (how it is sorted)
//   GFID1 to GFID3    the groups, each with DateFormatGFID1 and IsSeparateItemsGFID1
//   CFID              the cross field, with DateFormatCFID and IsSeparateItemsCFID
//   TType1 to TType10 the totalings, each with its field in TFID1
//
// Groups and totalings that are left empty are passed over, and the others close up.
GraphSettings ReadGraphSettings();
