"""A request goes back and forth between a smartphone and a feature phone."""

import unittest

from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest


class WorkFlowTest(BrowserTest):
    def apply_and_decide(self, applicant, decider):
        applicant.follow("ワークフロー")
        for link in "申請する", "総務", "物品購入申請":
            applicant.follow(link)
        applicant.type({"Subject": "台車", applicant.name_of("品名"): "台車", applicant.name_of("価格"): "たくさん"})
        applicant.press("Next")
        self.assertShows(applicant, "数値でないもの")
        applicant.press("Again")
        applicant.type({applicant.name_of("価格"): "170000"})
        applicant.attach(applicant.name_of("見積書"), "見積.xlsx", b"170000")
        applicant.attach("Attachment", "別件.txt", b"wrong")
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


if __name__ == "__main__":
    unittest.main()
