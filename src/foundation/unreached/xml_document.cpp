#include "foundation/unreached/xml_document.h"

#include <libxml/SAX2.h>
#include <libxml/parser.h>
#include <libxml/xpath.h>
#include <libxml/xpathInternals.h>

#include "foundation/files/file.h"
#include "foundation/text/text_functions.h"

struct HXmlDocument::Data {
  std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> document{nullptr, xmlFreeDoc};
  std::unique_ptr<xmlXPathContext, decltype(&xmlXPathFreeContext)> context{nullptr,
                                                                           xmlXPathFreeContext};
};

namespace {

void IgnoreError(void*, const char*, ...) {}

using XPathResult = std::unique_ptr<xmlXPathObject, decltype(&xmlXPathFreeObject)>;

XPathResult Evaluate(xmlXPathContext* context, const char* expression) {
  return {xmlXPathEvalExpression(BAD_CAST expression, context), xmlXPathFreeObject};
}

// Entities made of entities can turn a few lines into gigabytes. The library refuses those, but not
// where it takes texts of any size: so a text with entities has its limits.
void DeclareEntity(void* context, const xmlChar* name, int type, const xmlChar* public_id,
                   const xmlChar* system_id, xmlChar* content) {
  static_cast<xmlParserCtxt*>(context)->options &= ~XML_PARSE_HUGE;
  xmlSAX2EntityDecl(context, name, type, public_id, system_id, content);
}

// Nothing that the text names is fetched: these options ask for no entities and no schemas.
xmlDoc* Parse(const HString& xml) {
  const std::unique_ptr<xmlParserCtxt, decltype(&xmlFreeParserCtxt)> context(xmlNewParserCtxt(),
                                                                             xmlFreeParserCtxt);
  if (!context) return nullptr;
  context->sax->entityDecl = DeclareEntity;
  return xmlCtxtReadMemory(context.get(), xml.GetText(), xml.GetLength(), nullptr, nullptr,
                           XML_PARSE_RECOVER | XML_PARSE_HUGE | XML_PARSE_NONET |
                               XML_PARSE_NOERROR | XML_PARSE_NOWARNING);
}

int CountNodes(const XPathResult& result) {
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

  auto data = std::make_unique<Data>();
  data->document.reset(Parse(xml));
  if (!data->document || !xmlDocGetRootElement(data->document.get())) return false;
  xmlSetGenericErrorFunc(nullptr, IgnoreError);  // for the expressions
  data->context.reset(xmlXPathNewContext(data->document.get()));
  data_ = std::move(data);
  return true;
}

int HXmlDocument::CountNodes(const char* expression) const {
  return data_ ? ::CountNodes(Evaluate(data_->context.get(), expression)) : 0;
}

bool HXmlDocument::GetXPathText(const char* expression, HString& text) const {
  if (!data_) return false;
  const XPathResult result = Evaluate(data_->context.get(), expression);
  if (::CountNodes(result) != 1) return false;
  const std::unique_ptr<xmlChar, void (*)(void*)> content(
      xmlNodeGetContent(result->nodesetval->nodeTab[0]), [](void* chars) { xmlFree(chars); });
  text = reinterpret_cast<const char*>(content.get());
  return true;
}

bool HXmlDocument::RegisterNamespace(const char* prefix, const char* uri) {
  return data_ && xmlXPathRegisterNs(data_->context.get(), BAD_CAST prefix, BAD_CAST uri) == 0;
}
