"""Mail among the sample company's people, through its own mail servers."""

import datetime
import email.message
import email.utils
import os
import smtplib
import unittest

import sites
from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest, free_port, wait_for

PAGE = b"<script>localStorage.ran = 1</script>"
DRAWING = bytes(range(256))


class MailTest(BrowserTest):
    def setUp(self):
        pop3_port, self.smtp_port = free_port(), free_port()
        os.environ.update(DEMO_POP3_PORT=str(pop3_port), DEMO_SMTP_PORT=str(self.smtp_port))
        self.start(sites.SOURCE / "tools/serve-mail", str(pop3_port), str(self.smtp_port))
        super().setUp()
        wait_for(pop3_port)

    def deliver(self, subject, calendar=None):
        mail = email.message.EmailMessage()
        mail["From"], mail["To"], mail["Subject"] = "田中 健 <ken@aoba.example>", "taro@aoba.example", subject
        mail["Date"] = email.utils.formatdate()
        mail.set_content("案内をご確認ください。")
        mail.add_alternative(PAGE.decode(), subtype="html")
        mail.add_attachment(PAGE, "text", "html", filename="案内.html")
        if calendar:
            mail.add_attachment(calendar.encode(), "text", "calendar", filename="invitation.ics", params={"charset": "UTF-8"})
        with smtplib.SMTP("127.0.0.1", self.smtp_port) as server:
            server.send_message(mail)

    def receive(self, account, subject):
        phone = sites.Phone(self.site).log_in(account)
        phone.open("mail/top")
        self.assertIn("1件受信しました", phone.submit("Receive").text)
        phone.follow("受信箱")
        phone.follow(subject)
        return phone

    def receive_read_reply_delete_and_restore(self, model):
        self.deliver("展示会の案内")
        phone = self.take_phone(model, "taro")
        phone.take_picture("start")
        phone.follow("サーバーに未受信のメール")
        phone.press("Receive")
        self.assertShows(phone, "1件受信しました")
        phone.open("i")
        phone.follow("展示会の案内")
        self.assertShows(phone, "案内をご確認ください。")
        self.assertTrue(phone.fits_screen())
        self.assertEqual(phone.download("案内.html"), ("案内.html", PAGE))
        self.assertIsNone(phone.run("return localStorage.ran"))

        phone.follow("返信")
        phone.type(Data="図面を送ります。")
        phone.attach("File", "図面.bin", DRAWING)
        phone.press("Attach")
        self.assertTrue(phone.fits_screen())
        phone.press("Send")
        self.assertShows(phone, "メールを送信しました")
        ken = self.receive("ken", "Re: 展示会の案内")
        self.assertIn("図面を送ります。", ken.page.text)
        self.assertEqual(ken.follow("図面.bin").body, DRAWING)

        phone.press("Delete")
        self.assertNotIn("展示会の案内", phone.text())
        phone.open("mail/folder&FID=Trash")
        phone.follow("展示会の案内")
        phone.press("ごみ箱から戻す")
        self.assertNotIn("展示会の案内", phone.text())
        phone.open("mail/folder&FID=Inbox")
        self.assertShows(phone, "展示会の案内")
        phone.open("notify/history")
        phone.follow("展示会の案内")
        self.assertShows(phone, "案内をご確認ください。")

    def test_on_a_smartphone(self):
        self.receive_read_reply_delete_and_restore(SMARTPHONE)

    def test_on_a_feature_phone(self):
        self.receive_read_reply_delete_and_restore(FEATURE_PHONE)

    def test_a_mail_that_is_written_for_a_to_do_finishes_it_once_it_is_sent(self):
        taro = sites.Phone(self.site).log_in("taro")
        taro.open("todos/list")
        taro.follow("見積書を送る")
        taro.follow("メールを書く")
        taro.submit("Keep", To="ken@aoba.example", Data="お送りします。")
        self.assertIn("見積書を送る", taro.open("todos/list").text)
        taro.open("mail/top")
        taro.follow("書きかけのメール")
        self.assertIn("送信しました", taro.submit("Send").text)
        self.assertNotIn("見積書を送る", taro.open("todos/list").text)
        self.assertIn("見積書を送る", taro.follow("完了済み").text)
        self.assertIn("お送りします。", self.receive("ken", "見積書を送る").page.text)

    def test_a_kept_mail_waits_while_another_is_written_and_sent(self):
        taro = sites.Phone(self.site).log_in("taro")
        taro.open("mail/write")
        taro.submit("Keep", Subject="あとで送る")
        taro.open("mail/write")
        taro.submit("Attach", To="ken@aoba.example", Subject="先に送る", File=("memo.txt", b"memo"))
        self.assertIn("送信しました", taro.submit("Send").text)
        taro.open("mail/top")
        taro.follow("書きかけのメール")
        self.assertIn("あとで送る", str(taro.page.forms))
        taro.submit("Send", To="ken@aoba.example")
        self.assertNotIn("書きかけのメール", taro.open("mail/top").text)

    def test_a_form_replaces_and_removes_only_its_own_kept_mail(self):
        first, second = (sites.Phone(self.site).log_in("taro") for _ in range(2))
        for tab in first, second:
            tab.open("mail/write")
        first.submit("Attach", Subject="見積の件", File=("quote.txt", b"quote"))
        second.submit("Send", To="ken@aoba.example", Subject="先に送る")
        first.submit("Keep")
        self.assertIn("見積の件", first.page.text)

        second.open("mail/write")
        self.assertIn("書きかけの「見積の件」があります", second.page.text)
        first.follow("書きかけのメール")
        first.submit("Discard")
        first.open("mail/write")
        first.submit("Keep", Subject="議事録の件")
        refused = second.submit("Keep", Subject="日程の件").text
        self.assertRegex(refused, "まだ保存していません.*書きかけの「議事録の件」があります")
        self.assertIn("議事録の件", first.open("mail/top").text)
        second.submit("Keep")
        self.assertIn("日程の件", second.page.text)
        second.follow("書きかけのメール")
        second.submit("Discard")

    def test_an_older_view_of_the_kept_mail_leaves_the_newer_one_alone(self):
        first, second = (sites.Phone(self.site).log_in("taro") for _ in range(2))
        first.open("mail/write")
        first.submit("Keep", To="ken@aoba.example", Subject="価格の件", Data="一行目")
        for tab in first, second:
            tab.open("mail/top")
            tab.follow("書きかけのメール")
        first.submit("Keep", Data="一行目と二行目")
        self.assertIn("送信しました", second.submit("Send").text)
        self.assertIn("一行目と二行目", first.follow("書きかけのメール").body.decode("cp932"))

        form = first.page
        for button, text, answer in (("Keep", "三行目", "保存しました"), ("Keep", "四行目", "保存しました"),
                                     ("Send", "五行目", "送信しました")):
            first.page = form  # as a browser's way back shows it
            self.assertIn(answer, first.submit(button, Data=text).text)
        self.assertNotIn("書きかけのメール", first.open("mail/top").text)

    def test_a_kept_mail_keeps_its_shared_files(self):
        taro = sites.Phone(self.site).log_in("taro")
        taro.open("files/index")
        for link in "共有フォルダ", "社内資料", "座席表", "メールに添付する":
            taro.follow(link)
        taro.submit("Keep", Subject="座席の件")
        taro.follow("書きかけのメール")
        self.assertIn("座席表.txt", taro.page.text)
        taro.submit("Discard")

    def test_a_file_without_contents_is_refused_by_name(self):
        taro = sites.Phone(self.site).log_in("taro")
        taro.open("mail/write")
        for button in "Attach", "Send":
            page = taro.submit(button, To="yuko@aoba.example", Subject="空の添付", File=("メモ.txt", b""))
            self.assertIn("「メモ.txt」は空のファイルのため、メールに添付できません。", page.text)
            self.assertIn(("Subject", "空の添付"), page.forms[-1].fields)
        self.assertIn("送信しました", taro.submit("Send").text)

        taro.open("files/index")
        for link in "共有フォルダ", "社内資料", "座席表":
            taro.follow(link)
        file = taro.page.request.query.rpartition("=")[2]
        self.site.run_job(f"% set Cabinet.Files[{file}].Size = 0\n")
        taro.follow("メールに添付する")
        self.assertIn("「座席表.txt」は空のファイルのため、", taro.submit("Send", To="yuko@aoba.example").text)

    def forward_event(self, title):
        """Taro sends one of his events to yuko. Answers the fields of the form in which she enters it."""
        taro = sites.Phone(self.site).log_in("taro")
        taro.open("schedule/search&" + sites.encode_form([("Text", title)]))
        taro.follow(title)
        taro.submit("VCal")
        self.assertIn("送信しました", taro.submit("Send", To="yuko@aoba.example", Subject=title).text)
        return dict(self.receive("yuko", title).follow("スケジュールに登録する").forms[-1].fields)

    def test_a_forwarded_event_fills_the_entry_form(self):
        expected = {
            "歯医者": {"SetTime.Hour": "17", "EndTime.Minute": "30", "Memo": "保険証を忘れない。【秘】", "Private": "1"},
            "営業定例": {"Detail": "営業定例", "Type": "week", "Week": "week", "WDay": "1", "LimitDate.Year": ""},
            "経費精算の締め": {"Type": "month", "Day": "0", "SetTime.Hour": "", "Private": ""},
            "大阪の展示会": {"Banner": "1", "Type": None},
        }
        for title, values in expected.items():
            with self.subTest(title):
                fields = self.forward_event(title)
                self.assertEqual({name: fields.get(name) for name in values}, values)

    def test_an_invitation_is_entered_as_it_was_meant(self):
        year = datetime.date.today().year + 1
        invitations = {
            "開始だけ": (f"DTSTART:{year}0310T100000", f"{year}/3/10（.） 10:00～ "),
            "半端な時刻": (f"DTSTART:{year}0310T010700Z\r\nDTEND:{year}0310T025300Z", "10:07～11:53"),
            "夜中まで": (f"DTSTART:{year}0310T220000\r\nDTEND:{year}0310T240000", "22:00～24:00"),
            "泊まり": (f"DTSTART:{year}0310T220000\r\nDTEND:{year}0311T060000", "3/10（.）22:00 ～ 3/11（.）6:00"),
            "三日間": (f"DTSTART;VALUE=DATE:{year}0310\r\nDTEND;VALUE=DATE:{year}0313", "3/10（.）.*～.*3/12（.）"),
        }
        for title, (times, shown) in invitations.items():
            with self.subTest(title):
                self.deliver(title, f"BEGIN:VCALENDAR\r\nVERSION:2.0\r\nBEGIN:VEVENT\r\nSUMMARY:{title}\r\n{times}\r\n"
                                    "DESCRIPTION;ENCODING=QUOTED-PRINTABLE:one=0D=0Atwo\r\nEND:VEVENT\r\nEND:VCALENDAR\r\n")
                taro = self.receive("taro", title)
                taro.follow("スケジュールに登録する")
                taro.submit("Next")
                taro.submit("Next")
                self.assertRegex(taro.submit("Save").text, f"(?s){title}.*{shown}.*one\\s+two")


if __name__ == "__main__":
    unittest.main()
