"""A private report on a visit goes from the schedule to a colleague, and to nobody else."""

import datetime
import re
import unittest
import zoneinfo

import sites
from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest
from sites import Label


def enter_visit(phone, title):
    """Enters an event of today with jiro, and stays on its page."""
    phone.open("schedule/dates")
    phone.submit("Next", {"SetTime.Hour": 5, "EndTime.Hour": 6})
    phone.submit("Next", Detail=title)
    phone.follow("参加者を選ぶ")
    phone.submit("Next", UID=[Label("山田"), Label("鈴木")])
    return phone.submit("Save")


class StoryTest(BrowserTest):
    def field(self, phone, selector):
        return phone.run("return document.querySelector(arguments[0]).name", selector)

    def report_a_visit(self, author, colleague, name):
        enter_visit(sites.Phone(self.site).log_in("taro"), "新規の訪問")
        author.follow("報告書")
        author.follow("未報告")
        author.follow("新規の訪問")
        author.press("Begin")
        author.tick("非公開")
        author.take_picture(name + "-write")
        author.press("PickMembers")
        author.press("Save")
        author.type(Subject="値引きの相談")
        author.attach(self.field(author, "input[type=file]"), "議事録.xlsx", b"price 120")
        author.press("Next")
        self.assertShows(author, "入力されていません")
        author.press("Again")
        author.type({self.field(author, "textarea"): "一割を求められました。"})
        author.press("Next")
        author.press("Save")
        self.assertShows(author, "この報告書の予定")

        colleague.open()
        colleague.follow("値引きの相談")
        self.assertEqual(colleague.download("議事録.xlsx"), ("議事録.xlsx", b"price 120"))
        colleague.type(Comment="部長に確認します。")
        colleague.press("Save")
        colleague.take_picture(name + "-view")
        self.assertTrue(colleague.fits_screen())
        colleague.open()
        self.assertFalse(colleague.shows("値引きの相談"))

        author.open("reports/pending")
        self.assertFalse(author.shows("新規の訪問"))
        author.open("reports/index")
        author.follow("値引きの相談")
        self.assertShows(author, "部長に確認します。")

    def test_from_a_smartphone(self):
        self.report_a_visit(self.take_phone(SMARTPHONE, "taro"), self.take_phone(FEATURE_PHONE, "jiro"), "reports-smart")

    def test_from_a_feature_phone(self):
        self.report_a_visit(self.take_phone(FEATURE_PHONE, "taro"), self.take_phone(SMARTPHONE, "jiro"), "reports-feature")


class PagesTest(unittest.TestCase):
    def setUp(self):
        self.site = sites.Installation()
        self.addCleanup(self.site.remove)
        self.taro = sites.Phone(self.site).log_in("taro")

    def confirm(self, start, subject, **fields):
        self.taro.open(start)
        text = re.search(rb'<textarea name="(\d+)"', self.taro.submit("Begin").body)[1].decode()
        return self.taro.submit("Next", {text: "特になし"}, Subject=subject, **fields)

    def test_a_stranger_finds_a_private_report_on_no_page(self):
        self.confirm("reports/start", "昇給の内示", Private=1)
        report_id = self.taro.submit("Save").request.arguments()["RID"]
        stranger = sites.Phone(self.site).log_in("ken")
        for page in "view&RID", "file&FID=1&RID", "notify&RID", "state&RID", "start&RID", "start&SID":
            self.assertEqual(stranger.open(f"reports/{page}={report_id}").error, 16702, page)
        for page in "index", "list", "search&Words=昇給":
            self.assertNotIn("内示", stranger.open("reports/" + page).text)
            self.assertIn("内示", self.taro.open("reports/" + page).text)

    def test_a_report_that_reaches_nobody_says_so(self):
        self.assertIn("だれにも通知されません", self.confirm("reports/start", "日報").text)
        self.taro.follow("宛先を選ぶ")
        self.taro.submit("Save", SUID=[Label("鈴木")])
        self.assertRegex(self.taro.submit("Next").text, "宛先 ?鈴木 次郎")
        self.taro.submit("Save")
        jiro = sites.Phone(self.site).log_in("jiro")
        self.assertIn("日報", jiro.open("i").text)

        self.confirm("reports/start", "週報")
        report = "&RID=" + self.taro.submit("Save").request.arguments()["RID"]
        jiro.open("reports/view" + report)
        jiro.submit("Subscribe")
        self.taro.open("reports/start" + report)
        self.taro.submit("Begin")
        self.assertNotIn("だれにも通知されません", self.taro.submit("Next").text)

    def test_a_form_that_is_sent_twice_enters_one_report(self):
        self.confirm("reports/start", "一度だけ")
        self.taro.submit("Save")
        post = next(page.request for page in reversed(self.taro.history) if "reports/confirm" in str(page.request))
        self.taro.send(post)
        self.assertEqual(self.taro.open("reports/list").text.count("一度だけ"), 1)

    def test_only_the_report_that_was_shown_is_entered(self):
        shown = self.confirm("reports/start", "大阪の商談")
        self.taro.open("reports/write")
        self.taro.submit("Next", Subject="福岡の商談")
        self.taro.page = shown  # in another tab
        self.assertRegex(self.taro.submit("Save").text, "福岡の商談.*まだ登録していません")
        self.assertRegex(self.taro.submit("Save").text, "報告書を登録しました.*福岡の商談")

        template = self.taro.page.request.arguments()["RID"]
        shown = self.confirm("reports/start", "京都の商談")
        self.taro.open("reports/start&SID=" + template)
        self.taro.submit("Begin")
        self.taro.submit("Discard")
        self.taro.page = shown
        self.assertRegex(self.taro.submit("Save").text, "福岡の商談.*まだ登録していません")

    def test_another_report_is_begun_only_when_the_unfinished_one_may_go(self):
        self.taro.open("reports/start")
        self.taro.submit("Begin")
        self.taro.open("reports/start")
        self.taro.submit("Begin")  # nothing was entered yet
        self.taro.submit("PickMembers", Subject="途中の報告")
        self.taro.open("address/companies")
        for start in "", "&CID=" + next(link.arguments()["ID"] for _, link in self.taro.page.links
                                        if link.arguments().get("p") == "address/company"):
            self.taro.open("reports/start" + start)
            self.assertIn("その内容は失われます", self.taro.submit("Begin").text)
        self.assertIn(("Subject", "途中の報告"), self.taro.follow("途中の報告").forms[0].fields)
        self.taro.open("reports/start")
        self.taro.submit("Begin")
        self.assertIn(("Subject", ""), self.taro.submit("Discard").forms[0].fields)

    def test_a_company_lists_the_reports_that_the_user_may_read(self):
        self.taro.open("address/companies")
        company = next(link for _, link in self.taro.history[-1].links if link.arguments().get("p") == "address/company")
        for subject, fields in ("公開の商談", {}), ("内密の商談", {"Private": 1}):
            self.confirm("reports/start&CID=" + company.arguments()["ID"], subject, **fields)
            self.taro.submit("Save")
        target = "address/company&Show=reports&ID=" + company.arguments()["ID"]
        self.assertIn("内密の商談", self.taro.open(target).text)
        for_guest = sites.Phone(self.site).log_in("guest").open(target).text
        self.assertIn("公開の商談", for_guest)
        self.assertNotIn("内密の商談", for_guest)

    def test_a_change_keeps_what_it_does_not_touch(self):
        self.taro.open("reports/list")
        before = self.taro.follow("新システムのご提案").text
        attachment = next(link for text, link in self.taro.page.links if "提案の要点.txt" in text)
        self.taro.follow("変更")
        self.taro.submit("Begin")
        self.taro.submit("Next", Partner="購買部 新井様")
        after = self.taro.submit("Save").text
        self.assertIn("新井様", after)
        kept = lambda text: text[text.index("参加者"):text.index("作成:")]
        self.assertEqual(kept(after), kept(before))
        self.assertIn("費用".encode(), self.taro.send(attachment).body)

    def test_a_company_whose_card_is_gone_makes_no_draft_differ(self):
        self.taro.open("reports/list")
        report = self.taro.follow("新システムのご提案").request.arguments()["RID"]
        self.site.run_job(f'% System.ChangeDatabaseMode("Report", "rw")\n% for Each in Report.Reports[{report}].Companies\n'
                          '%   set Each.CID = 999999\n%   set Each.Name = "閉店した商店"\n% end\n')
        colleague = sites.Phone(self.site).log_in("misaki")
        for phone in self.taro, colleague:
            phone.open("reports/start&RID=" + report)
            phone.submit("Begin")
        colleague.submit("PickCompanies")
        colleague.submit("Save", SCID=Label("北斗精機"))
        colleague.submit("Next")
        colleague.submit("Save")
        self.assertRegex(colleague.page.text, "北斗精機.*閉店した商店")
        self.taro.submit("Next", Partner="新井様")
        self.assertNotIn("保存されている内容", self.taro.page.text)
        self.assertRegex(self.taro.submit("Save").text, "北斗精機.*閉店した商店.*新井様")

    def test_going_back_behind_a_saved_draft_begins_from_what_it_has_stored(self):
        self.taro.open("reports/list")
        self.taro.follow("新システムのご提案")
        self.taro.follow("変更")
        form = self.taro.submit("Begin")
        for partner in "購買部 新井様", "購買部 荒井様":
            self.taro.page = form  # as a browser's way back shows it
            self.assertNotIn("保存されている内容", self.taro.submit("Next", Partner=partner).text)
            self.assertIn(partner, self.taro.submit("Save").text)

    def test_a_draft_outlives_the_report_that_it_was_to_change(self):
        self.taro.open("reports/list")
        report = self.taro.follow("新システムのご提案").request
        self.taro.follow("変更")
        self.taro.submit("Begin")
        self.taro.submit("Next", Partner="新井様")
        other_phone = sites.Phone(self.site).log_in("taro")
        other_phone.send(report)
        other_phone.follow("削除")
        other_phone.submit("Sure")
        self.assertIn("新しい報告書として登録", self.taro.submit("Save").text)
        self.taro.follow("報告書の入力")
        self.taro.submit("Next", Partner="荒井様")
        self.assertRegex(self.taro.submit("Enter").text, "報告書を登録しました.*新システムのご提案.*荒井様.*提案の要点.txt")

    def test_the_own_list_keeps_the_chosen_box_but_no_words(self):
        self.confirm("reports/start", "書いた報告")
        self.taro.submit("Save")
        self.taro.open("reports/index")
        self.assertNotIn("書いた報告", self.taro.submit("Show", Box=Label("作成済み"), Words="どこにもない").text)
        self.assertIn("書いた報告", self.taro.open("reports/index").text)

    def test_the_list_goes_back_from_a_day(self):
        year = datetime.date.today().year - 9
        for day in 10, 20:
            self.confirm("reports/start", f"昔の{day}日", **{"SetDate.Year": year, "SetDate.Month": 1, "SetDate.Day": day})
            self.taro.submit("Save")
        self.assertIn(f"{year}年", self.taro.open("reports/list").forms[0].choices["From.Year"])
        listed = self.taro.submit("Show", {"From.Year": year, "From.Month": 1, "From.Day": 15}).text
        self.assertIn("昔の10日", listed)
        self.assertNotIn("昔の20日", listed)
        self.assertIn("カレンダーにありません", self.taro.submit("Show", {"From.Month": 2, "From.Day": 30}).text)

    def test_a_report_keeps_its_event_when_that_moves_years_ahead(self):
        enter_visit(self.taro, "延びる訪問")
        event = self.taro.page.request
        self.confirm(self.taro.follow("報告書を書く").request.query.removeprefix("p="), "延期の連絡")
        report = self.taro.submit("Save").request
        self.taro.send(event)
        self.taro.follow("変更")
        later = datetime.date.today().year + 3
        self.taro.submit("Save", {"SetDate.Year": later, "SetDate.Day": 1, "EndDate.Year": later, "EndDate.Day": 1,
                                  "SetDate.Month": 1, "EndDate.Month": 1})
        page = self.taro.send(report)
        self.assertIn("延期の連絡", page.text)
        self.assertIn("延びる訪問", self.taro.follow("この報告書の予定").text)

    def test_an_excused_event_leaves_the_pending_ones(self):
        event_id = enter_visit(self.taro, "社内の雑談").request.arguments()["EID"]
        self.assertIn("社内の雑談", self.taro.open("reports/pending").text)
        today = datetime.datetime.now(zoneinfo.ZoneInfo("Asia/Tokyo"))
        self.assertNotIn("社内の雑談", self.taro.submit("Excuse", {event_id: f"da.{today.year}.{today.month}.{today.day}"}).text)


if __name__ == "__main__":
    unittest.main()
