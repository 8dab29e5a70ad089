/*
 * Loads XML leniently and answers XPath queries on it. A load filters the text, moves a reader to
 * the first element, expands that into a tree and sets an XPath context on its document. The
 * result is kept only when all steps worked, and the previous document is dropped at the start, so
 * after a failed load queries answer 0 or false. Namespaces belong to the context and must be
 * registered again after each load.
 */
#include "foundation/xml_document.h"

#include <libxml/xmlreader.h>
#include <libxml/xpath.h>
#include <libxml/xpathInternals.h>

#include "foundation/file.h"
#include "foundation/text_functions.h"

struct HXmlDocument::Data {
  std::unique_ptr<xmlTextReader, decltype(&xmlFreeTextReader)> reader{nullptr, xmlFreeTextReader};
  std::unique_ptr<xmlXPathContext, decltype(&xmlXPathFreeContext)> context{nullptr,
                                                                           xmlXPathFreeContext};

  ~Data() {
    // Fetched before the context goes, since it holds the only pointer kept here. The document is
    // freed last because context and reader refer to it; xmlFreeDoc accepts null.
    const xmlDocPtr document = context ? context->doc : nullptr;
    context.reset();
    reader.reset();
    xmlFreeDoc(document);  // asking the reader for its document made it ours
  }
};

namespace {

void IgnoreError(void*, const char*, ...) {}
void IgnoreStructuredError(void*, xmlErrorPtr) {}

using XPathResult = std::unique_ptr<xmlXPathObject, decltype(&xmlXPathFreeObject)>;

XPathResult Evaluate(xmlXPathContext* context, const char* expression) {
  return {xmlXPathEvalExpression(BAD_CAST expression, context), xmlXPathFreeObject};
}

int CountNodes(const XPathResult& result) {
  // A faulty expression gives a null result, and one like "count(//a)" gives a number instead of
  // nodes; both count as 0.
  return result && result->type == XPATH_NODESET ? xmlXPathNodeSetGetLength(result->nodesetval) : 0;
}

}  // namespace

HXmlDocument::HXmlDocument() = default;
HXmlDocument::~HXmlDocument() = default;

bool HXmlDocument::LoadFromFile(const HString& path, HFileException* error) {
  data_.reset();
  std::string text;
  if (const std::error_code failure = platform::ReadWholeFile(ToSystemPath(path), text))
    return RefuseFile(error, failure);
  return LoadFromString(text);
}

bool HXmlDocument::LoadFromString(std::string_view text) {
  data_.reset();
  HString xml;
  if (!FilterXmlText(text, xml)) return false;

  // This handler is a setting of libxml, not of the reader, and stays in place after the load.
  xmlSetGenericErrorFunc(nullptr, IgnoreError);
  auto data = std::make_unique<Data>();
  // Entities are not resolved and nothing is fetched: these options don't ask for it.
  data->reader.reset(xmlReaderForMemory(xml.GetText(), xml.GetLength(), nullptr, nullptr,
                                        XML_PARSE_RECOVER | XML_PARSE_HUGE | XML_PARSE_NONET));
  if (!data->reader) return false;
  xmlTextReaderSetStructuredErrorHandler(data->reader.get(), IgnoreStructuredError, nullptr);
  do {
    // Declaration, comments and document type are stepped over. At the end of the text or on an
    // error the answer is not 1, so a text without elements is refused.
    if (xmlTextReaderRead(data->reader.get()) != 1) return false;
  } while (xmlTextReaderNodeType(data->reader.get()) != XML_READER_TYPE_ELEMENT);
  // The reader builds nodes only as it advances; expanding reads the whole element, which XPath
  // needs to search.
  if (!xmlTextReaderExpand(data->reader.get())) return false;
  const xmlDocPtr document = xmlTextReaderCurrentDoc(data->reader.get());
  if (!document) return false;
  data->context.reset(xmlXPathNewContext(document));
  data_ = std::move(data);
  return true;
}

int HXmlDocument::CountNodes(const char* expression) const {
  // The "::" is needed because the method hides the free function of the same name.
  return data_ ? ::CountNodes(Evaluate(data_->context.get(), expression)) : 0;
}

bool HXmlDocument::GetXPathText(const char* expression, HString& text) const {
  if (!data_) return false;
  const XPathResult result = Evaluate(data_->context.get(), expression);
  // With no match or several, the caller's text stays untouched.
  if (::CountNodes(result) != 1) return false;
  // The content is a copy allocated by libxml and has to go back through xmlFree.
  const std::unique_ptr<xmlChar, void (*)(void*)> content(
      xmlNodeGetContent(result->nodesetval->nodeTab[0]), [](void* chars) { xmlFree(chars); });
  text = reinterpret_cast<const char*>(content.get());
  return true;
}

bool HXmlDocument::RegisterNamespace(const char* prefix, const char* uri) {
  return data_ && xmlXPathRegisterNs(data_->context.get(), BAD_CAST prefix, BAD_CAST uri) == 0;
}
