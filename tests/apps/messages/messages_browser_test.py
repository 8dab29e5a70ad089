"""Two people write to each other and to the board in real browsers, and one of them in two windows."""

import datetime
import unittest

import sites
from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest
from sites import Label


class MessagesTest(BrowserTest):
    def look(self, phone, name):
        self.assertTrue(phone.fits_screen(), name)
        phone.take_picture(name)

    def send_confirm_and_answer(self, model, name):
        taro, jiro = self.take_phone(model, "taro"), self.take_phone(model, "jiro")
        taro.open("folders/index")
        taro.follow("メッセージを書く")
        taro.tick("鈴木 次郎")
        taro.type(Subject="打ち合わせの資料", Data="目を通してください。")
        taro.tick("閲覧の確認を求める")
        taro.attach("File", "agenda.zip", b"agenda")
        taro.press("Attach")
        self.look(taro, f"{name}-write")
        taro.press("Send")
        self.assertShows(taro, "送信しました")

        jiro.open()
        jiro.follow("打ち合わせの資料")
        self.assertEqual(jiro.download("agenda.zip"), ("agenda.zip", b"agenda"))
        self.look(jiro, f"{name}-message")
        jiro.press("Confirm")
        jiro.follow("コメントを書く")
        jiro.type(Data="読みました。")
        jiro.press("Save")

        taro.follow("打ち合わせの資料")
        self.assertShows(taro, "読みました。")
        taro.follow("確認状況")
        self.assertShows(taro, "1人のうち1人が確認しました")
        self.look(taro, f"{name}-readers")
        return taro, jiro

    def test_on_smartphones(self):
        taro, jiro = self.send_confirm_and_answer(SMARTPHONE, "smartphone")
        taro.open("board/post")
        taro.type(Subject="再来年の運動会")
        for part, text in ("Year", str(datetime.date.today().year + 2)), ("Month", "10"), ("Day", "10"):
            taro.choose("PublishDate." + part, text)
        self.look(taro, "smartphone-post")
        taro.press("Send")
        self.assertShows(taro, "掲示期間の前です")
        jiro.open("board/list")
        self.assertShows(jiro, "懇親会")
        self.assertFalse(jiro.shows("運動会"))

    def test_on_feature_phones(self):
        self.send_confirm_and_answer(FEATURE_PHONE, "feature")


class DraftTest(unittest.TestCase):
    def test_a_draft_outlives_what_another_window_sends_or_keeps(self):
        site = sites.Installation()
        self.addCleanup(site.remove)
        first, second = (sites.Phone(site).log_in("taro") for _ in range(2))
        first.open("messages/write")
        second.open("messages/write")
        second.submit("Keep", Subject="長い相談", Data="三日かけた本文")
        older = first.page
        self.assertIn("送信しました", first.submit("Send", UID=Label("高橋"), Subject="別件").text)
        first.page = older
        self.assertIn("保存されている内容: 三日かけた本文", first.submit("Keep", Subject="控え", Data="短い本文").text)
        self.assertIn(("Data", "三日かけた本文"), second.open("messages/write").forms[0].fields)
        second.submit("Send", UID=Label("高橋"))
        self.assertNotIn("長い相談", second.open("folders/index").text)

    def test_who_has_sent_or_discarded_his_draft_may_keep_it_again(self):
        site = sites.Installation()
        self.addCleanup(site.remove)
        phone = sites.Phone(site).log_in("taro")
        form = phone.open("messages/write")
        for button, done in ("Send", "送信しました"), ("Discard", "書きかけを破棄しました"):
            self.assertIn("書きかけを保存しました", phone.submit("Keep", Subject="相談", Data="本文").text)
            phone.page = form if button == "Send" else phone.open("messages/write")
            form = phone.page
            receiver = {"UID": Label("高橋")} if button == "Send" else {}
            self.assertIn(done, phone.submit(button, receiver, Subject="相談", Data="本文").text)
            phone.page = form
        self.assertIn("書きかけを保存しました", phone.submit("Keep", Subject="相談", Data="本文の続き").text)

    def test_an_answer_that_is_kept_again_is_no_news_to_its_window(self):
        site = sites.Installation()
        self.addCleanup(site.remove)
        first, second = (sites.Phone(site).log_in("taro") for _ in range(2))
        first.open("folders/list&FID=Inbox")
        first.follow("ロッカーの鍵")
        form = first.follow("同じ宛先に新規作成")
        for text in "鍵を返します", "鍵を明日返します":
            first.page = form  # as a browser's way back shows it
            self.assertIn("書きかけを保存しました", first.submit("Keep", Data=text).text)
        second.open("messages/write")
        second.submit("Keep", Data="三日かけた本文")
        first.page = form
        self.assertIn("保存されている内容: 三日かけた本文", first.submit("Keep", Data="鍵").text)


if __name__ == "__main__":
    unittest.main()
