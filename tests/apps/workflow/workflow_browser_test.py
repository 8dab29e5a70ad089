"""A request goes back and forth between a smartphone and a feature phone, and between two tabs."""

import datetime
import re
import time
import unittest

import sites
from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest
from sites import Label


class WorkFlowTest(BrowserTest):
    def apply_and_decide(self, applicant, decider):
        applicant.follow("ワークフロー")
        for link in "申請する", "総務", "物品購入申請":
            applicant.follow(link)
        applicant.type({"Subject": "台車", applicant.name_of("品名"): "台車", applicant.name_of("価格"): "170,000"})
        applicant.attach(applicant.name_of("見積書"), "見積.xlsx", b"170000")
        applicant.attach("Attachment", "別件.txt", b"wrong")
        applicant.press("Next")
        self.assertShows(applicant, "コンマや単位を付けずに")
        applicant.press("Again")
        applicant.take_picture("workflow-refused")
        applicant.type({applicant.name_of("価格"): "170000"})
        applicant.press("Next")
        for member in "伊藤 裕子", "佐藤 花子":
            applicant.follow(member)
            applicant.press("この経路を省略する")
        applicant.follow("内容の確認へ")
        self.assertShows(applicant, "187,000円")
        applicant.press("Send")

        decider.open("workflow/index")
        decider.follow("台車")
        self.assertEqual(decider.download("見積.xlsx"), ("見積.xlsx", b"170000"))
        decider.type(Comment="高すぎます。")
        decider.press("SentBack")

        applicant.open("workflow/index")
        applicant.follow("台車")
        self.assertShows(applicant, "高すぎます。")
        applicant.follow("直して再申請する")
        applicant.type({applicant.name_of("価格"): "17000"})
        applicant.take_picture("workflow-correct")
        applicant.tick("別件.txt")  # it was ticked to stay
        applicant.press("Next")
        applicant.follow("内容の確認へ")
        self.assertFalse(applicant.shows("別件.txt"))
        applicant.press("Send")

        decider.open("workflow/index")
        decider.follow("台車")
        self.assertShows(decider, "18,700円")
        self.assertShows(decider, "見積.xlsx")
        self.assertFalse(decider.shows("別件.txt"))
        self.assertTrue(decider.fits_screen())
        decider.press("決裁する")

        applicant.open()
        applicant.follow("結果が出た申請")
        applicant.follow("台車")
        self.assertShows(applicant, "完了")
        applicant.press("Noted")
        self.assertFalse(applicant.shows("台車"))

    def test_from_a_smartphone(self):
        self.apply_and_decide(self.take_phone(SMARTPHONE, "misaki"), self.take_phone(FEATURE_PHONE, "jiro"))

    def test_from_a_feature_phone(self):
        self.apply_and_decide(self.take_phone(FEATURE_PHONE, "misaki"), self.take_phone(SMARTPHONE, "jiro"))


class PagesTest(unittest.TestCase):
    def setUp(self):
        self.site = sites.Installation()
        self.addCleanup(self.site.remove)
        self.misaki = self.phone("misaki")

    def phone(self, account):
        return sites.Phone(self.site).log_in(account)

    def compose(self, place):
        """Fills in a request for a journey, and answers the page that shows the whole of it."""
        self.misaki.open("workflow/forms")
        self.misaki.follow("営業")
        page = self.misaki.follow("出張申請")
        reason = re.search(rb'<textarea name="(\d+)"', page.body)[1].decode()
        self.misaki.submit("Next", {reason: "商談"}, Subject=place)
        return self.misaki.follow("内容の確認へ")

    def test_going_back_to_the_form_leaves_the_chosen_people_alone(self):
        misaki = self.misaki
        self.compose("札幌")
        form = next(page for page in reversed(misaki.history) if "compose" in page.request.query and page.forms)
        reason = {re.search(rb'<textarea name="(\d+)"', form.body)[1].decode(): "商談"}
        misaki.follow("経路")
        misaki.follow("山田 太郎")
        misaki.submit("Browse", UIDGroup=Label("全員"))
        self.assertIn("田中 健", misaki.submit("この人に決める", UID=Label("田中")).text)
        misaki.page = form  # as a browser's way back shows it
        self.assertRegex(misaki.submit("Next", reason, Subject="小樽").text, "小樽.*田中 健")
        misaki.page = form
        self.assertEqual(misaki.submit("Next", reason, Subject="　").error, 10204)
        misaki.submit("Again")
        self.assertRegex(misaki.submit("Next", Subject="函館").text, "函館.*田中 健")
        # Another request begins with the form's own people.
        self.assertNotIn("田中 健", self.compose("福岡").text)

    def test_who_comes_back_to_what_he_has_approved_reads_so(self):
        self.compose("札幌")
        self.misaki.submit("Send")
        taro = self.open_work("taro")
        form = taro.page
        self.assertIn("承認しました", taro.submit("Approve").text)
        time.sleep(sites.ANSWER_ARRIVES)
        taro.page = form
        self.assertRegex(taro.submit("Approve", Comment="了解です。").text, "すでに処理済みです.*了解です。")

    def test_only_the_request_that_was_shown_is_sent(self):
        shown = self.compose("札幌")
        self.compose("福岡")
        self.misaki.page = shown  # in another tab
        self.assertRegex(self.misaki.submit("Send").text, "まだ申請していません.*福岡")
        self.assertRegex(self.misaki.submit("Send").text, "申請しました.*福岡")
        self.assertNotIn("札幌", self.misaki.page.text)

    def open_work(self, account):
        phone = self.phone(account)
        phone.open("workflow/index")
        phone.follow("札幌")
        return phone

    def test_a_comment_outlives_the_turn_of_its_writer(self):
        self.compose("札幌")
        self.misaki.submit("Send")
        replaced = self.open_work("taro")
        self.misaki.follow("札幌")
        self.misaki.follow("経路を変更")
        self.misaki.follow("山田 太郎")
        self.misaki.submit("Save", NewUser=Label("高橋"))
        replaced.submit("SentBack", Comment="日程は？")
        self.assertIn("日程は？", replaced.submit("Again").text)

        outrun = self.open_work("misaki")
        self.open_work("misaki").submit("Approve")
        self.assertRegex(outrun.submit("SentBack", Comment="予算は？").text, "処理していません.*予算は？")

        self.misaki.follow("経路を変更")
        self.misaki.follow("佐藤 花子")
        self.open_work("jiro").submit("Approve")
        self.open_work("hanako").submit("Confirm")
        self.misaki.submit("Save", NewUser=Label("山田"), Comment="急ぎます")
        self.assertRegex(self.misaki.submit("Again").text, "経路は変更できません.*急ぎます")

    def test_a_request_can_name_a_date_of_birth(self):
        for model in sites.SMARTPHONE, sites.FEATURE_PHONE:
            phone = sites.Phone(self.site, model).log_in("misaki")
            phone.open("workflow/forms")
            phone.follow("営業")
            form = phone.follow("出張申請").forms[0]
            day = next(name for name in form.names if name and name.endswith(".Year"))
            self.assertIn(f"{datetime.date.today().year - 90}年", form.choices[day])
            self.assertLess(len(phone.page.body), 20 * 1024)


if __name__ == "__main__":
    unittest.main()
