#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "foundation/text/string.h"

// Makes a form from the file that an earlier release has exported. The caller splits the file into
// blocks of lines, and hands them over in their order. The first block tells the format:
//
//   format   1           2           3         further blocks
//   5, 6, 9  header      the form    subject   a step each, then "[Items]", then an item each
//   4        the form    all steps   an item   an item each

// Begins a new, empty form, and answers its id.
uint32_t WorkFlowImportBegin();

// Answers who is meant by a text that names the default of a step: a user's id, 0 for a place that
// is still open.
using WorkFlowUserReader = std::function<uint32_t(const HString& text)>;

// Answers 0, or why the block was refused: kErrorBlankText for an empty name, kErrorBadDate for a
// date that is none, kErrorCannotMakeObject when the form is gone, or one of the import's codes of
// errors.h. What has been written by then stays, and the caller decides whether to commit.
// HMemoryException for an empty block.
//
// Without a reader users stand there by their ids, and one whom nobody knows here is left out.
int32_t WorkFlowImportBlock(std::span<const HString> lines,
                            const WorkFlowUserReader& read_user = {});
