/*
 * Checks the markup that record values get when a view shows them, from plain text, numbers and
 * dates to links, attached files, relations and count buttons, and the table cells that tags write
 * around them. Tests act as named users: site.Post and site.Get run a function as one request,
 * fields and records are made in a Post, and the output is compared whole or by its telling parts.
 * Output reaches a test in two ways: FormatRecordFieldValue returns the text, or nothing, while
 * viewers and tags write and are captured. The fixtures build on each other and share one library
 * and one view within a test.
 */
#include <cstdlib>

#include "dbapp/core/records/attachments.h"
#include "dbapp/schema/formats/view_format.h"
#include "dbapp/schema/reactions/count_buttons.h"
#include "dbapp/schema/views/format_lookups.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/schema/views/view_changes.h"
#include "dbapp/values/shown_values.h"
#include "dbapp/values/unreached/viewers/tag_viewer.h"
#include "dbapp/values/unreached/viewers/viewer_factory.h"
#include "script/script.h"
#include "server/response.h"
#include "server/server.h"
#include "server/system.h"
#include "system/personal_logic.h"

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Expected in place of a calculated value when there is none to show, as for the Calc case without
// a value and for the age of a record without a date of birth.
constexpr char kCalcError[] = "<span class=\"calc-error\">設定を確認してください</span>";

// The format is expanded first, so a percent sign that belongs to the expected text has to be
// doubled: ".x%%26y" stands for ".x%26y". Strings built by other helpers, such as Query, are
// passed as arguments and not as the format, so percent signs in them need no doubling.
template <class... Arguments>
std::string Text(const char* format, const Arguments&... arguments) {
  return HString::Formatted(format, arguments...).GetText();
}

// The capture must exist before write runs, because viewers and tags write their output instead of
// returning it. The text is copied into the result before the capture goes out of scope.
std::string Written(const std::function<void()>& write) {
  const OutputCapture output;
  write();
  return output.GetText();
}

// Adds a view named "All" to the library of ShownValues, and short ways to show one field of one
// record. The helpers that reach into the library are called within a request in these tests.
class Viewers : public ShownValues {
 protected:
  Viewers() {
    // Only the id is kept, since the view is made in a request of its own and used in later ones;
    // View() looks it up again on each call.
    view = site.Post("taro", [&] { return CreateLibraryView(library, "All"); });
  }
  // Some tests set the browser's name with setenv. The environment belongs to the whole process,
  // so without this the next test would still see the old browser.
  ~Viewers() override { unsetenv("HTTP_USER_AGENT"); }

  HDBView& View() const { return GetLibraryView(Root(), view); }
  // Returns a target that tests write to directly. It creates the column's format when the view
  // has none, so even asking for it can change the view.
  HTarget& Format(uint32_t field) const { return GetOrCreateFieldFormat(View(), field); }
  // The viewer comes by reference and is not deleted here. What a test sets on it, such as
  // SetCompact or SetOption, stays in force for later Show calls on the same reference.
  HDBRecordValueViewer& ViewerOf(uint32_t field) const {
    return GetRecordValueViewerFactory().CreateViewerForField(Field(field), &View());
  }
  // Fits only fields and views that exist. For an unknown one there is no text for value() to
  // take, so the test of that case calls FormatRecordFieldValue itself.
  std::string Show(uint32_t record, uint32_t field) const {
    return FormatRecordFieldValue(library, record, field, view).value().GetText();
  }
  // Writes through a viewer that the test has prepared, which the overload above has no way to
  // pass on.
  std::string Show(HDBRecordValueViewer& viewer, uint32_t record) const {
    return Written([&] { viewer.WriteValue(Record(record)); });
  }
  std::string ShowPlain(HDBRecordValueViewer& viewer, uint32_t record) const {
    return Written([&] { viewer.WritePlainValue(Record(record)); });
  }
  static HTarget& Config() { return GetOrCreateChild<HTarget>(GetCurrentSystem(), "Config"); }
  static HString Program() { return GetCurrentServer().GetScriptAddress(); }

  uint32_t view = 0;
};

// Each row makes a field from its settings, stores one value in a new record and compares the
// whole markup.
TEST_F(Viewers, EachTypeHasItsMarkup) {
  const std::string money = "Type=Number&Decimal=1&Comma=1";
  // The formula would give 3, but the rows store 1234 or nothing. The expected texts follow the
  // stored value, so showing a Calc field does not calculate it again.
  const std::string calc = "Type=Calc&CalcType=Operation&Number1=1&Operator=Plus&Number2=2";
  // Rows that are easy to misread: Parentheses replace the minus and enclose the unit,
  // "(1,234.5円)", but leave 0.0 bare. With one decimal, -0.04 becomes "▲0.0", so the sign comes
  // from the value and not from the rounded digits. A TimeSpan of 93599 seconds is 1 day, 1 hour,
  // 59 minutes and 59 seconds; "dh" cuts off the rest instead of rounding up to 2 hours.
  const struct {
    std::string settings;
    HValue value;
    // Escaping depends on the place: in the URL row the apostrophe stays as it is within href but
    // becomes &#39; in the visible text. An address that starts with javascript:, in whatever
    // case, is shown as text without a link or image.
    const char* markup;
  } cases[] = {
      {"Type=String", {}, "<br>"},
      {"Type=Text", "<b>\r\n&", "&lt;b&gt;<br>\n&amp;<br>\n"},
      {"Type=Select&Options=a", "<&>", "&lt;&amp;&gt;"},
      {"Type=Boolean", 1, "<img src=\"/i/check16.png\" alt=\"チェック\" />"},
      {"Type=CheckBoxList&Options=a", "a,<", "a,&lt;"},
      {"Type=CheckBoxList&Options=a&VerticalDirection=1", "a,b", "a<br>\nb<br>\n"},
      {money, -1234.5, "-1,234.5"},
      {money + "&Minus=Parentheses&Unit=円", -1234.5, "(1,234.5円)"},
      {money + "&Minus=Parentheses", 0.0, "0.0"},
      {money + "&Minus=triangle1&Unit=<&UnitPos=1", -1234.5, "&lt;△1,234.5"},
      {money + "&Minus=Triangle2", -0.04, "▲0.0"},
      {calc, 1234.0, "1234"},
      {calc, {}, kCalcError},
      {"Type=Date&ViewFormat=ymdjp", HDate(2024, 5, 1), "2024年5月1日"},
      {"Type=Time&Second=1", HTime(13, 5, 7), "13:05:07"},
      {"Type=DateTime", HDateTime(2024, 5, 1, 13, 5, 7), "2024/5/1 13:05"},
      {"Type=TimeSpan&Unit=dh&ViewFormat=jp", 93599, "1日1時間"},
      {"Type=URL&OtherWindow=1", "http://a.example/?a=\"'",
       "<a href=\"http://a.example/?a=&quot;'\" target=\"_blank\">"
       "http://a.example/?a=&quot;&#39;</a>"},
      {"Type=URL", "JavaScript:f('<')", "JavaScript:f('&lt;')"},
      {"Type=Image&Thumbnail=1&Width=40&Height=30", "/a.png",
       "<a href=\"/a.png\"><img src=\"/a.png\" border=\"0\" width=\"40\" height=\"30\"></a>"},
      {"Type=Image", "javascript:f()", "javascript:f()"},
      {"Type=File", "a'.txt", "a&#39;.txt"},
      {"Type=AppAddress", 0, "<br>"},
      {"Type=AppFile", "a<b",
       "<a href=\"#\"><img align=\"absmiddle\" style=\"border: 0px none;\" "
       "src=\"/i/file16.png\">a&lt;b</a>"},
  };
  site.Post("taro", [&] {
    // The icon paths in the table, such as /i/check16.png, begin with this argument.
    AddArguments({{"IMG_PATH", "/i"}});
    for (const auto& [settings, value, markup] : cases) {
      const uint32_t field = AddField(settings);
      // The settings are printed on failure, since the line number is the same for all rows.
      EXPECT_EQ(Show(AddRecord({{field, value}}), field), markup) << settings;
    }
  });
}

TEST_F(Viewers, AnUnknownFieldOrViewHasNoTextAndAHiddenFieldLooksEmpty) {
  const uint32_t field = site.Post("taro", [&] {
    const uint32_t secret = AddField("Type=String");
    AddRecord({{secret, "secret"}});
    Hide(Field(secret));
    return secret;
  });
  // Three answers are kept apart for hanako: a hidden field looks like an empty one, "<br>"; a
  // record that does not exist gives an empty string; an unknown field or view gives no result at
  // all.
  site.Get("hanako", [&] {
    EXPECT_EQ(Show(1, field), "<br>");
    EXPECT_EQ(Show(2, field), "");
    EXPECT_FALSE(FormatRecordFieldValue(library, 1, 9999, view));
    EXPECT_FALSE(FormatRecordFieldValue(library, 1, field, 9999));
  });
}

TEST_F(Viewers, ATextIsCutUnlessItsColumnShowsRichText) {
  site.Post("taro", [&] {
    const uint32_t field = AddField("Type=Text&RichEdit=1");
    const uint32_t record = AddRecord({{field, "あいうえお"}});
    // The rich version of a text lives in the field's hidden value, next to the plain text in the
    // value itself.
    SetHiddenFieldValue(Record(record), field, "<b>あいうえお</b><script>f()</script>");
    // Cuts after two characters and adds dots: "あいうえお" becomes "あい...".
    SetCellFormat(Format(field), {.chop = 2});
    EXPECT_EQ(Show(record, field), "あい...<br>\n");

    // From here the column shows the hidden HTML. It is not cut, although chop is still set, and
    // its script element is removed.
    Format(field).SetProperty("EnableRichText", 1);
    HDBRecordValueViewer& viewer = ViewerOf(field);
    EXPECT_THAT(Show(viewer, record),
                AllOf(HasSubstr("<b>あいうえお</b>"), Not(HasSubstr("<script"))));
    // A compact viewer falls back to the plain text, and this time without cutting it.
    viewer.SetCompact(true);
    EXPECT_EQ(Show(viewer, record), "あいうえお<br>\n");
    viewer.SetCompact(false);
    EXPECT_EQ(ShowPlain(viewer, record), "あいうえお<br>\n");
    // Compact is off again, yet the rich text does not come back: once WritePlainValue has been
    // called, this viewer goes on writing the plain text.
    EXPECT_EQ(Show(viewer, record), "あいうえお<br>\n");

    // This setting of the whole system overrides the column's EnableRichText, so the plain text is
    // shown and cut again.
    Config().SetProperty("DisableHtmlMsg", 1);
    EXPECT_EQ(Show(record, field), "あい...<br>\n");
  });
}

TEST_F(Viewers, ALinkReadsAsItsAliasAndAnImageOpensInTheLightbox) {
  site.Post("taro", [&] {
    const uint32_t url = AddField("Type=URL&Alias=1");
    const uint32_t image = AddField("Type=Image&Thumbnail=1&Width=40&Height=30");
    const uint32_t record = AddRecord({{url, "/shop"}, {image, "/p/a.png?b/c"}});
    EXPECT_EQ(Show(record, url), "<a href=\"/shop\">/shop</a>");
    // The alias is kept as the hidden value. Until it is set, the link shows its own address, as
    // the check above expects.
    SetHiddenFieldValue(Record(record), url, "<Shop>");
    EXPECT_EQ(Show(record, url), "<a href=\"/shop\">&lt;Shop&gt;</a>");

    // The lightbox is used only once the page says that it has loaded it.
    AddArguments("LoadLightbox=1");
    // The column's thumbnail format wins over the field's 40 by 30. It names only a width, so no
    // height is written.
    SetThumbnailFormat(Format(image), {.is_on = 1, .width = 90});
    // The lightbox id joins field and record number. The title 'a.png' shows that the query is
    // dropped before the name is taken from behind the last slash; otherwise "/p/a.png?b/c" would
    // give "c".
    EXPECT_THAT(Show(record, image),
                AllOf(StartsWith(Text("<div class=\"zl-lightbox-link\" "
                                      "onClick=\"zl_initLightBox('%lu_1', ",
                                      image)),
                      EndsWith(", 'a.png', '', 0, this);\">"
                               "<img src=\"/p/a.png?b/c\" border=\"0\" width=\"90\"></div>")));
  });
}

TEST_F(Viewers, ACalculatedTimeLooksLikeItsKind) {
  site.Post("taro", [&] {
    const uint32_t born = AddField("Type=Date");
    const uint32_t age = AddAge(born);
    // The tests run on 1 May 2024, the day that the record information below shows as well. From
    // 20 January 2022 that makes 2 years, 3 months and 11 days, and the days are left out.
    EXPECT_EQ(Show(AddRecord({{born, HDate(2022, 1, 20)}}), age), "2年3ヶ月");
    EXPECT_EQ(Show(AddRecord({}), age), kCalcError);
  });
}

TEST_F(Viewers, ARelationLooksLikeTheFieldThatItShowsWhileThatMayBeRead) {
  // The related record has the key "A" and holds 3 in a Calc field with the unit m.
  const Relation relation = site.Post("taro", [&] {
    return AddRelation("Type=Calc&CalcType=Operation&Number1=1&Operator=Plus&Number2=2&Unit=m",
                       3.0);
  });
  site.Post("taro", [&] {
    AddRecord({{relation.key, "A"}});
    // No related record has the key "B", so the relation looks empty instead of failing.
    EXPECT_EQ(Show(AddRecord({{relation.key, "B"}}), relation.field), "<br>");

    // This record has no key but a value stored in the relation field itself. A preview viewer
    // shows that value, with the unit of the source field: "8m".
    HDBRecord& unsaved = Record(AddRecord({{relation.field, 8.0}}));
    HDBRecordValueViewer& preview = GetRecordValueViewerFactory().CreateViewerForField(
        Field(relation.field), nullptr, ViewedRecords::kPreview);
    EXPECT_EQ(Written([&] { preview.WriteValue(unsaved); }), "8m");
  });
  EXPECT_EQ(site.Get("hanako", [&] { return Show(1, relation.field); }), "3m");
  // Hides the source field in the other library, not the relation field. The relation must then
  // look empty, or it would show hanako what she may not read there.
  site.Post("taro",
            [&] { Hide(dbapp::GetField(GetLibraryRoot(relation.library), relation.source)); });
  EXPECT_EQ(site.Get("hanako", [&] { return Show(1, relation.field); }), "<br>");
}

TEST_F(Viewers, ACompanyOrFileIsALinkForThoseWhoMayReadIt) {
  const Items items = site.Post("taro", [&] { return AddItems(); });
  const uint32_t company = site.Post("taro", [&] { return AddField("Type=AppAddress"); });
  const uint32_t file = site.Post("taro", [&] { return AddField("Type=AppFile"); });
  site.Post("taro", [&] {
    AddRecord({{company, items.company}, {file, items.file}});
    EXPECT_THAT(Show(1, company),
                AllOf(HasSubstr(Text("?page=AddressCompanyView&amp;BID=%lu&amp;aCID=%lu\"",
                                     items.book, items.company)),
                      EndsWith("/company16.png\">A&amp;B Sales</a>")));
    EXPECT_THAT(Show(1, file), HasSubstr(Text("?page=FileView&amp;fCID=%lu&amp;fFID=%lu\"",
                                              items.folder, items.file)));
    // A link to a removed file gives an empty string, unlike the "<br>" of an empty field.
    EXPECT_EQ(Show(AddRecord({{file, items.removed_file}}), file), "");
    // On a page for printing the name stays and the link goes.
    AddArguments("IsPrint=1");
    EXPECT_EQ(Show(1, company), "A&amp;B Sales");
  });
  // hanako may read the record but not the company, so a message takes the place of the name.
  EXPECT_EQ(site.Get("hanako", [&] { return Show(1, company); }),
            "<font size=\"2\">※この会社情報を閲覧する権限はありません。</font>");
}

TEST_F(Viewers, ACountButtonKnowsWhoHasPressedIt) {
  site.Post("taro", [&] {
    const uint32_t field = AddField("Type=CountButton&ButtonType=Direct&DirectOn=Go");
    const uint32_t record = AddRecord({});
    AddArguments({{"VID", view}});
    // Element ids are made of field and record number, while the script calls take library, record
    // and field in this order, and the button's call the view too. The count is written twice:
    // within the link to the list of users, which is hidden while nobody has pressed, and as plain
    // text beside it.
    EXPECT_EQ(
        Show(record, field),
        Text("<span class=\"zl_countButtonCount\"><a style=\"display: none;\" "
             "id=\"countbutton-anchor-%lu-1\" href=\"#\" "
             "onclick=\"zl_showCountButtonUsers(%lu, 1, %lu, 'Go');return false;\">"
             "<span id=\"countbutton-count-%lu-1__\">0</span><span>名</span></a>"
             "<span id=\"countbutton-count-%lu-1\">0</span><span>名</span></span>"
             "<input id=\"countbutton-%lu-1\" type=\"button\" class=\"vr_stdButton\" value=\"Go\" "
             "onclick=\"zl_countButton(this, %lu, 1, %lu, %lu, false)\" "
             "xn-countbutton-cancel=\"false\">",
             field, library, field, field, field, field, library, field, view));

    // Stands in for a press by taro: both the count and the list of users have to be set, since
    // the label depends on who pressed.
    Record(record).SetValueAt(field, 1);
    GetCountButtonUsers(Record(record), field).Add(site.GetUserId("taro"));
    // In a preview nothing can be clicked. The button still offers to take the press back, and the
    // link with the count is no longer hidden now that the count is 1.
    AddArguments("page=dbviewpreview");
    EXPECT_THAT(Show(record, field),
                AllOf(Not(HasSubstr("onclick")), Not(HasSubstr("display: none")),
                      EndsWith("value=\"Goを取り消す\" xn-countbutton-cancel=\"true\">")));

    // With no more than the right to read, the count remains and the button is gone.
    SetAccessEntry(Field(field), "All", HDBRights::kRead);
    EXPECT_THAT(Show(record, field), EndsWith("1</span><span>名</span></a></span>"));

    // In a category view that is grouped by this field, the value is a heading, so only the bare
    // text "1名" is left.
    View().SetKind(HDBView::Kind::kCategory);
    View().SetCategoryFID(field);
    EXPECT_EQ(Show(record, field), "1名");
  });
}

TEST_F(Viewers, TheRecordsOwnInformationAndTheKeyOfACalendar) {
  site.Post("taro", [&] {
    const uint32_t date = AddField("Type=Date");
    const uint32_t record = AddRecord({{date, HDate(2019, 5, 5)}});
    HDBRecordValueViewerFactory& factory = GetRecordValueViewerFactory();
    // Creating the viewer and writing with it both happen in here, so ErrorOf below catches an
    // error from either step.
    const auto show_info = [&](HDBRecordInfo::Code kind) {
      return Show(factory.CreateRecordInfoViewer(kind, &View()), record);
    };
    // The format "ym" drops the day, so the change time reads "2024/5" while the creation time,
    // without a format, keeps its day and hour.
    GetOrCreateInfoFormat(View(), "MTime").SetProperty("Type", "ym");
    SetCellFormat(GetOrCreateInfoFormat(View(), "Creator"), {.chop = 2});
    EXPECT_EQ(show_info(HDBRecordInfo::kNumber), "1");
    EXPECT_EQ(show_info(HDBRecordInfo::kCreationTime), "2024/5/1 9:00");
    EXPECT_EQ(show_info(HDBRecordInfo::kChangeTime), "2024/5");
    EXPECT_EQ(show_info(HDBRecordInfo::kCreator), "ta...<br>\n");
    // The time of a comment is not offered as a column and ends in error 101.
    EXPECT_EQ(ErrorOf([&] { show_info(HDBRecordInfo::kCommentTime); }), 101);

    // No key and "MTime" both give 1 May 2024, the day on which the record was made; a date field
    // gives its own date. The record number and an unknown field are no dates and look empty. Only
    // the first entry names its type, which the list then has for the others.
    for (const auto& [key, text] : {std::pair<HValue, const char*>{{}, "5月 1日 (水)"},
                                    {"MTime", "5月 1日 (水)"},
                                    {date, "5月 5日 (日)"},
                                    {"RNumber", "<br>"},
                                    {9999, "<br>"}}) {
      View().SetProperty("DateFID", key);
      EXPECT_EQ(Show(factory.CreateCalendarKeyViewer(View()), record), text) << key.GetString();
    }
  });
}

// A record with an image that must be turned, a document, and an image without contents.
class FileViewers : public Viewers {
 protected:
  FileViewers() {
    site.Post("taro", [&] {
      field = AddField("Type=File&Inline=1&Thumbnail=1&Width=40&Height=30");
      // The value "names" is what the plain text shows; the files themselves are separate items of
      // the record.
      HDBRecord& record = Record(AddRecord({{field, "names"}}));
      image = Attach(library, record, field, "it's.JPG");
      document = Attach(library, record, field, "予.x&y");
      // Only the item is added and no contents are saved, so this name must appear without a link.
      dbapp::AddFileItem(record, field, "<lost>.png");
    });
  }

  // The library is a parameter so that the relation test can attach a file to a record of another
  // library. The item has to be added first, because its OID is part of the path where the
  // contents are saved.
  static uint32_t Attach(uint32_t owner, HDBRecord& record, uint32_t field, const char* name) {
    HTarget& item = dbapp::AddFileItem(record, field, name);
    // In Exif, 6 means that the picture must be turned by 90 degrees clockwise to stand upright.
    item.SetProperty("ExifOrientation", 6);
    SaveUploadedRecordFile(Upload(name),
                           BuildRecordFilePath(owner, record.GetNumber(), field, item.GetOID()));
    return item.GetOID();
  }
  // The record is fixed at 1, the one that the constructor adds. Ampersands are written as they
  // appear within an attribute.
  std::string Query(const char* page, uint32_t file) const {
    return Text("?page=%s&amp;did=%lu&amp;rid=1&amp;fid=%lu&amp;fileid=%lu", page, library, field,
                file);
  }

  uint32_t field = 0;
  uint32_t image = 0;
  uint32_t document = 0;
};

TEST_F(FileViewers, FilesWithContentsAreDownloads) {
  site.Get("taro", [&] {
    // The extension keeps its case and is encoded for the URL, so the ampersand of ".x&y" becomes
    // %26.
    EXPECT_EQ(
        Show(1, field),
        Text("<div><a href=\"%s%s&amp;ct=1&amp;ext=.JPG\">it&#39;s.JPG</a></div>"
             "<div><a href=\"%s%s&amp;ct=1&amp;ext=.x%%26y\">予.x&y</a></div>"
             "<div>&lt;lost&gt;.png</div>",
             Program(), Query("DBDownload", image), Program(), Query("DBDownload", document)));
    EXPECT_EQ(ShowPlain(ViewerOf(field), 1), "names");

    setenv("HTTP_USER_AGENT", "Mozilla/5.0 (Macintosh) AppleWebKit", 1);
    // Made after setenv, so that the new browser name is in place. With the option "rserver" the
    // file name becomes part of the path, percent-encoded from its UTF-8 bytes: %E4%BA%88 is 予.
    HDBRecordValueViewer& viewer = ViewerOf(field);
    viewer.SetOption({"rserver", "http://b.example/g"});
    EXPECT_THAT(Show(viewer, 1), HasSubstr("\"http://b.example/g/%E4%BA%88.x%26y?page="));
  });
  EXPECT_THAT(site.Get("", [&] { return Show(1, field); }), HasSubstr("it&#39;s.JPG</a>"));
}

TEST_F(FileViewers, ImagesOpenAsTheUserLikesAndShowInlineWhereThatIsAllowed) {
  site.Post("taro", [&] {
    AddArguments("LoadLightbox=1");
    // The lightbox id has the file's id as a third part, since one field can hold several files.
    // The apostrophe of "it's" must not reach the script unescaped, where it would end the string.
    EXPECT_THAT(Show(1, field),
                AllOf(HasSubstr(Text("onClick=\"zl_initLightBox('%lu_1_%lu', ", field, image)),
                      Not(HasSubstr("'it's")),
                      HasSubstr("'rotate90cw-image-orientation', 1, this);\">it&#39;s.JPG</div>")));

    // taro's own setting now opens images in a window, although the page still has the lightbox.
    HPersonalLogic::GetPersonalConfig().SetProperty("LibraryImageView", 1);
    // The field has Inline=1 since it was made, but the picture is shown within the page only when
    // the system allows it too. The document remains a link and the lost file a bare name.
    Config().SetProperty("Inline", 1);
    EXPECT_THAT(Show(1, field),
                AllOf(StartsWith("<div><a href=\"javascript:void(0);\" onClick=\"window.open('"),
                      HasSubstr("page=DBImageViewDialog"),
                      HasSubstr(Query("DBDownload", image) + "&amp;ct=1&amp;inline=1&amp;ext="),
                      HasSubstr("ZI7.ResizeImage(this,40,30,1,1);}\"></a></div>"),
                      HasSubstr(">予.x&y</a>"), EndsWith("<div>&lt;lost&gt;.png</div>")));
  });
}

TEST_F(FileViewers, ARelationLinksToTheFilesOfTheRelatedRecord) {
  const Relation relation = site.Post("taro", [&] { return AddRelation("Type=File", "a.txt"); });
  const uint32_t file = site.Post("taro", [&] {
    // This record and the one from the constructor make the next one number 3. The related record
    // is number 2, so a link built from the wrong record would not pass.
    AddRecord({});
    AddRecord({{relation.key, "A"}});
    HDBRecord& related = dbapp::GetRecord(GetLibraryRoot(relation.library), 2);
    return Attach(relation.library, related, relation.source, "a.txt");
  });
  EXPECT_THAT(site.Get("taro", [&] { return Show(3, relation.field); }),
              HasSubstr(Text("did=%lu&amp;rid=2&amp;fid=%lu&amp;fileid=%lu&", relation.library,
                             relation.source, file)));
}

class TagViewers : public Viewers {
 protected:
  // Keeps only what the method writes. Methods that return something are called through CallMethod
  // directly.
  static std::string Call(HDBRecordTagViewer& tag, const char* method, const HArgs& args) {
    return Written([&] { tag.CallMethod(method, args); });
  }
};

TEST_F(TagViewers, ACellHasTheClassOfItsColumnAndThatOfOneCall) {
  site.Post("taro", [&] {
    const uint32_t field = AddField("Type=Boolean");
    HObject* record = &Record(AddRecord({}));
    HDBRecordValueTagViewer tag(ViewerOf(field), &View(), Field(field));
    const auto cell = [&](const char* more_classes, const char* content) {
      return Text("<td class=\"record-value-%lu%s\" id=\"record-value-%lu-1\">%s</td>\n", field,
                  more_classes, field, content);
    };
    // The fourth argument is an extra class, escaped for the attribute. Method names ignore case,
    // and the next call shows that the class does not stay with the tag.
    EXPECT_EQ(Call(tag, "view", {record, 0, 0, "odd\""}), cell(" odd&quot;", "<br>"));
    EXPECT_EQ(Call(tag, "View", {record}), cell("", "<br>"));
    // With 1 as the second argument an empty Boolean reads 0 instead of being left blank.
    EXPECT_EQ(Call(tag, "View", {record, 1, 0, "odd"}), cell("", "0<br>"));
    // An argument that is not a record writes nothing, not even an empty cell.
    EXPECT_EQ(Call(tag, "View", {1}), "");
    EXPECT_EQ(Call(tag, "ViewValue", {record}), "<br>");
    EXPECT_EQ(tag.CallMethod("FieldID", {}).GetDWord(), field);
  });
}

TEST_F(TagViewers, TheFirstConditionalFormatThatHoldsGivesTheClass) {
  site.Post("taro", [&] {
    const uint32_t field = AddField("Type=Number");
    HDBConditionFormats& rules = GetOrCreateViewFieldConditionFormats(View(), Field(field));
    // For the value 50 the first rule, 100 or more, fails, while 10 and 5 both hold. The order of
    // the list decides, so the rule at index 1 gives the class.
    for (const double least : {100.0, 10.0, 5.0})
      rules.AddNew().CopyFrom(
          {.name = "Rule", .field = field, .value = least, .operator_name = "GE"});
    HDBConditionFormat* second = rules.ListParts()[1];
    HDBRecordValueTagViewer tag(ViewerOf(field), &View(), Field(field));

    HDBRecord& hit = Record(AddRecord({{field, 50.0}}));
    EXPECT_EQ(tag.GetCellClass(hit).GetText(),
              Text("record-value-%lu-%lu", field, second->GetOID()));
    EXPECT_EQ(tag.CallMethod("HitConditionFormat", {&hit}).GetObject(), second);
    // The value 1 meets none of the rules, so the class ends with the field.
    EXPECT_EQ(tag.GetCellClass(Record(AddRecord({{field, 1.0}}))).GetText(),
              Text("record-value-%lu", field));
  });
}

TEST_F(TagViewers, OnlyOldBrowsersGetNoWrapAndTeletype) {
  site.Post("taro", [&] {
    const uint32_t number = AddField("Type=Number");
    const uint32_t text = AddField("Type=String");
    HObject* record = &Record(AddRecord({}));
    const auto cell = [&](uint32_t field) {
      // Viewer and tag are made anew for each cell, after the browser name may have changed.
      HDBRecordValueTagViewer tag(ViewerOf(field), &View(), Field(field));
      return Call(tag, "View", {record});
    };
    EXPECT_THAT(cell(number), EndsWith("\"><br></td>\n"));
    setenv("HTTP_USER_AGENT", "Mozilla/4.7 (Macintosh)", 1);
    EXPECT_THAT(cell(number), EndsWith("\" nowrap><br></td>\n"));
    EXPECT_THAT(cell(text), EndsWith("\"><tt><br></tt></td>\n"));
    // Old browsers get nowrap on numbers anyway; a text needs it set on the column.
    SetCellFormat(Format(text), {.no_wrap = 1});
    EXPECT_THAT(cell(text), HasSubstr(" nowrap><tt>"));
  });
}

TEST_F(TagViewers, AKeyIsFollowedByItsLinksOnAPageThatAsksForThem) {
  const Relation relation = site.Post("taro", [&] { return AddRelation("Type=String", "x"); });
  site.Post("taro", [&] {
    HObject* filled = &Record(AddRecord({{relation.key, "A"}}));
    HObject* empty = &Record(AddRecord({}));
    HDBRecordValueTagViewer tag(ViewerOf(relation.key), nullptr, Field(relation.key));
    EXPECT_THAT(Call(tag, "View", {filled}), Not(HasSubstr("<a")));
    // Without this argument the same cell had no link.
    AddArguments("LookupLinkPage=1");
    // The icon's path comes from a script variable here, so a page that sets it has to run before
    // the cell is written.
    site.WritePage("icons", "% set IMG_PATH = \"/i\"\n");
    HScript::Run("icons", {});
    EXPECT_THAT(Call(tag, "View", {filled}),
                AllOf(HasSubstr(Text("did=%lu&amp;rid=1&amp;rlid=%lu\"", library, relation.id)),
                      HasSubstr(" src=\"/i/zl_relation16.png\""), EndsWith("</a>&nbsp;</td>\n")));
    // A record without a key has nothing to look up and gets no link, even on this page.
    EXPECT_THAT(Call(tag, "View", {empty}), Not(HasSubstr("<a")));
  });
}

}  // namespace
