"""One day of three people, through the web server, the timed jobs and the mail servers.

Taro is out visiting with a smartphone, his colleague Misaki has a feature phone, and Jiro leads them both.
"""

import email.message
import os
import smtplib
import unittest

import sites
from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest, free_port, wait_for


class WorkingDayTest(BrowserTest):
    def setUp(self):
        pop3_port, self.smtp_port = free_port(), free_port()
        os.environ.update(DEMO_POP3_PORT=str(pop3_port), DEMO_SMTP_PORT=str(self.smtp_port))
        self.start(sites.SOURCE / "tools/serve-mail", str(pop3_port), str(self.smtp_port))
        super().setUp()
        wait_for(pop3_port)
        self.mail_comes_in()
        self.start(sites.SOURCE / "tools/serve-jobs", self.site.path, sites.BUILD)
        self.taro = self.take_phone(SMARTPHONE, "taro")
        self.misaki = self.take_phone(FEATURE_PHONE, "misaki")
        self.jiro = self.take_phone(SMARTPHONE, "jiro")

    def test_a_day(self):
        self.morning()
        self.taro_calls_a_meeting()
        self.misaki_sends_the_papers()
        self.taro_applies_for_a_purchase()
        self.taro_reports_on_the_meeting()
        self.taro_hands_a_task_on()
        self.taro_answers_the_mail()
        self.assertFalse((self.site.path / "errorlog.txt").exists())

    def go(self, phone, *links):
        """From the start page."""
        phone.open()
        for link in links:
            phone.follow(link)
            self.assertTrue(phone.fits_screen(), link)

    def mail_comes_in(self):
        mail = email.message.EmailMessage()
        mail["From"], mail["To"], mail["Subject"] = "ken@aoba.example", "taro@aoba.example", "評価用ライセンスの件"
        mail.set_content("何本必要ですか。")
        with smtplib.SMTP("127.0.0.1", self.smtp_port) as server:
            server.send_message(mail)

    def morning(self):
        for news in "山田 太郎 さん", "今日の予定", "ワークフロー", "メッセージ", "自分のタスク":
            self.assertShows(self.taro, news)
        self.taro.take_picture("day-morning")

    def taro_calls_a_meeting(self):
        taro = self.taro
        self.go(taro, "スケジュール", "予定を登録する")
        taro.choose("SetTime.Hour", "5")
        taro.choose("EndTime.Hour", "6")
        taro.press("Next")
        taro.type(Detail="朝日商事との朝食会")
        taro.press("Next")
        taro.follow("参加者を選ぶ")
        taro.tick("高橋 美咲")
        taro.press("Next")
        taro.follow("設備を選ぶ")
        taro.tick("応接室")
        taro.press("Next")
        taro.press("Save")

        self.go(self.misaki, "スケジュール", "朝食会")
        for detail in "応接室", "山田 太郎":
            self.assertShows(self.misaki, detail)

    def misaki_sends_the_papers(self):
        misaki = self.misaki
        misaki.open("messages/write")
        misaki.tick("山田 太郎")
        misaki.type(Subject="朝の資料", Data="最新の価格です。")
        misaki.attach("File", "prices.zip", b"prices")
        misaki.press("Attach")
        misaki.press("Send")

        self.go(self.taro, "朝の資料")
        self.assertEqual(self.taro.download("prices.zip"), ("prices.zip", b"prices"))
        self.go(self.taro)
        self.assertFalse(self.taro.shows("朝の資料"))

    def taro_applies_for_a_purchase(self):
        taro = self.taro
        taro.open("workflow/forms")
        taro.follow("総務")
        taro.follow("物品購入申請")
        taro.type({"Subject": "手土産の購入", taro.name_of("品名"): "菓子折り", taro.name_of("価格"): "4000"})
        taro.press("Next")
        for member in "伊藤 裕子", "佐藤 花子":
            taro.follow(member)
            taro.press("この経路を省略する")
        taro.follow("内容の確認へ")
        taro.press("Send")

        self.jiro.open("workflow/index")
        self.jiro.follow("手土産の購入")
        self.jiro.press("決裁する")
        self.go(taro, "結果が出た申請", "手土産の購入")
        self.assertShows(taro, "完了")

    def taro_reports_on_the_meeting(self):
        taro = self.taro
        taro.open("reports/pending")
        taro.follow("朝食会")
        taro.press("Begin")
        taro.type({taro.name_of("内容"): "全社導入に前向きでした。"}, Subject="朝食会のご報告")
        taro.press("Next")
        taro.press("Save")

        self.go(self.misaki, "朝食会のご報告")
        self.assertShows(self.misaki, "全社導入に前向きでした。")

    def taro_hands_a_task_on(self):
        taro = self.taro
        self.go(taro, "自分のタスク", "問い合わせ", "ライセンスの追加")
        taro.press("処理する")
        taro.choose(taro.name_of("担当"), "高橋 美咲")
        taro.type(NewComment="見積をお願いします。")
        taro.press("Save")
        self.go(taro, "自分のタスク", "問い合わせ")
        self.assertFalse(taro.shows("ライセンスの追加"))

        self.misaki.open("notify/list")
        self.misaki.follow("ライセンスの追加")
        for detail in "ライセンスの追加", "調査中", "見積をお願いします。":
            self.assertShows(self.misaki, detail)

    def taro_answers_the_mail(self):
        """Nobody presses "receive": the job that starts at the next full minute does it."""
        taro = self.taro
        taro.wait(lambda: taro.open() or taro.shows("評価用ライセンスの件"), seconds=180, pause=1)
        taro.follow("評価用ライセンスの件")
        taro.follow("返信")
        taro.type(Data="2本お願いします。")
        taro.press("Send")

        ken = sites.Phone(self.site).log_in("ken")
        ken.open("mail/top")
        ken.submit("Receive")
        ken.follow("受信箱")
        self.assertIn("2本お願いします。", ken.follow("Re: 評価用ライセンスの件").text)


if __name__ == "__main__":
    unittest.main()
