#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/value.h"

// What the text of a page becomes: a row of instructions, carried out from the first on. One value
// is in hand; whatever else an instruction needs lies on the stack, the last one on top.
enum class Operation : uint8_t {
  kWriteText,     // the page's own text: `extra` bytes from `operand` on
  kWriteEscaped,  // the value in hand
  kWriteRaw,

  // These take a value in hand.
  kNothing,
  kConstant,    // number `operand`
  kName,        // what the name stands for
  kObjectName,  // the same before a "." or "[": an object
  kSplitName,   // the name `operand` before the name `extra`, or the request's field of both
  kLookUp,      // what the text in hand names
  kMember,      // the name `operand` of what is in hand
  kElement,     // from the stack, the element under the key in hand
  kCall,        // the method `operand` with `extra` arguments, both from the stack
  kCallSub,     // the same for a sub of the page

  // The stack.
  kPush,
  kPushObject,  // must be an object; the page's text that names it is given as in kWriteText

  // From the stack and in hand.
  kCompare,  // gives 1 or 0: `operand` tells the results that count, see Ordering
  kAdd,      // or subtracts when `operand` is 0
  kJoin,

  kTruth,  // 1 or 0, the other way round when `operand` is 0

  kSetVariable,   // the name `operand` to what is in hand
  kSetMember,     // the same of an object from the stack
  kRemoveMember,  // of an object from the stack

  // `operand` tells the place to go to.
  kJump,
  kJumpIf,
  kJumpUnless,
  kBeginWalk,  // over the list in hand
  kNextItem,   // sets the variable `extra`, or jumps at the end of the list
  kEndWalk,    // jumps when there was an item

  // Around what can be left out: a store that is away leads to `operand`.
  kBeginTry,
  kEndTry,  // jumps

  kInclude,  // the page `operand`
  kReturn,   // from a sub, with what is in hand, or from a page
  kStop,
};

// How the value on the stack may lie to the one in hand; a comparison accepts one or two of them.
enum Ordering : uint32_t { kLess = 1, kEqual = 2, kGreater = 4 };

struct Instruction {
  Operation operation;
  uint32_t line;
  uint32_t operand;
  uint32_t extra;
};

// A compiled page. Instructions refer to names by their place in `names`, where each ends with a
// NUL.
struct Page {
  struct Sub {
    static constexpr uint32_t kNotCompiled = UINT32_MAX;

    // As it stands in the page's text, where its parameters and its body follow.
    std::string_view name;
    uint32_t line;
    // Its first instruction. The parameters are known once it is compiled.
    uint32_t begin = kNotCompiled;
    std::vector<uint32_t> parameters = {};
  };

  HString name;
  std::string text;
  std::vector<Instruction> code;
  std::vector<HValue> constants;
  std::string names;
  std::vector<Sub> subs;

  const char* GetName(uint32_t place) const { return names.data() + place; }
  std::string_view GetText(const Instruction& piece) const {
    return std::string_view(text).substr(piece.operand, piece.extra);
  }
  // Where an instruction stands in the page's file, as in "vsDL.html:12".
  HString DescribePlace(uint32_t line) const {
    return HString::Formatted("%s.html:%lu", name, line);
  }
};
