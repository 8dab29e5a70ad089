"""What people may rely on in every application alike."""

import datetime
import unittest

import sites
from sites import FEATURE_PHONE, SMARTPHONE, Label, Phone

# Shift_JIS makes of "莉子" what is valid UTF-8, too.
NAMES = "山田 太郎・佐藤 莉子"

# The way to each search, its field, and what the row of a hit says.
SEARCHES = (
    ("todos/list", "Text", NAMES),
    ("todos/finished", "Text", NAMES),
    ("board/list", "Text", NAMES),
    ("schedule/search", "Text", NAMES),
    ("folders/search", "Text", NAMES),
    ("mail/search", "Words", NAMES),
    ("reports/search", "Words", NAMES),
    ("reports/index", "Words", NAMES),
    ("workflow/box&Box=Sent", "Text", NAMES),
    ("workflow/all", "Text", NAMES),
    ("files/index", "営業部", "Text", NAMES),
    ("users/list", "Word", NAMES),
    ("address/persons&BID=-1", "Word", NAMES),
    ("address/companies&BID=-1", "Word", NAMES),
    ("db/folder", "Text", "顧客"),
    ("db/folder", "営業", "顧客", "Text", NAMES),
)

# The way to each form with a date or a time, and its button.
DATED_FORMS = (
    ("todos/edit", "Save"),
    ("board/post", "Send"),
    ("schedule/dates", "Next"),
    ("schedule/dates&bn=1", "Next"),
    ("schedule/repeat", "Next"),
    ("schedule/group", "見積書の提出期限", "変更", "Save"),
    ("schedule/board", "鈴木", "Save"),
    ("projects/edit", "Save"),
    ("projects/index", "産業展示会", "全タスク", "デモ機を手配する", "変更", "Save"),
    ("reports/start", "Begin", "Next"),
    ("workflow/forms", "休暇届", "Next"),
    ("db/folder", "営業", "受注", "刷新", "編集する", "Save"),
)


class AllApplicationsTest(unittest.TestCase):
    def setUp(self):
        self.site = sites.Installation()
        self.addCleanup(self.site.remove)

    def go(self, phone, page, *steps):
        phone.open(page)
        for step in steps:
            is_button = any(step in button for form in phone.page.forms for button in form.buttons)
            phone.submit(step) if is_button else phone.follow(step)
        return phone.page

    def test_half_a_date_or_time_is_refused_at_its_field(self):
        taro, year = Phone(self.site).log_in("taro"), datetime.date.today().year
        for *way, button in DATED_FORMS:
            page = self.go(taro, *way)
            names = next(form.names for form in page.forms if button in dict(form.buttons))
            dates = [name.removesuffix(".Day") for name in names if name and name.endswith(".Day")]
            times = [name.removesuffix(".Hour") for name in names if name and name.endswith(".Hour")]
            self.assertTrue(dates or times, way)
            for fields, code, reason in (
                    *(({name + ".Year": year, name + ".Month": 2, name + ".Day": 30}, 10401, "カレンダーにありません") for name in dates),
                    *(({name + ".Year": "", name + ".Month": 2, name + ".Day": 3}, 10401, "年・月・日をすべて") for name in dates),
                    *(({name + ".Hour": "", name + ".Minute": 30}, 10404, "時と分の両方") for name in times)):
                with self.subTest(way=way, fields=fields):
                    taro.page = page
                    answer = taro.submit(button, fields)
                    self.assertEqual((answer.error, answer.text.count(reason)), (code, 2))

    def name_one_thing_everywhere(self):
        self.site.run_job(
            '% System.ChangeDatabaseMode("Address", "rw")\n'
            f'% set Hanako = Users[Job.User("hanako")]\n% set Hanako.Name = "{NAMES}"\n% set Hanako.Tel = "090-1234-5678"\n'
            '% for Card in Address.Person.Cards\n%   set Person = Card\n% end\n'
            f'% set Person.LastName = "{NAMES}"\n% set Person.FirstName = ""\n% set Person.Tel = "(090) 1234-5678"\n'
            f'% for Card in Address.Company.Cards\n%   set Company = Card\n% end\n% set Company.Name = "{NAMES}"\n% set Company.Tel = "０９０－１２３４－５６７８"\n')
        taro = Phone(self.site).log_in("taro")
        for page, button, fields in (("todos/edit", "Save", {"Name": NAMES}),
                                     ("board/post", "Send", {"Subject": NAMES}),
                                     ("messages/write", "Send", {"Subject": NAMES, "UID": Label("鈴木")})):
            taro.open(page)
            taro.submit(button, fields)
        taro.open("todos/edit")
        taro.submit("Save", Name=NAMES)
        taro.open("todos/list")
        taro.submit("Finish", ID=Label(NAMES))
        taro.open("schedule/dates")
        taro.submit("Next", {"SetTime.Hour": 6, "EndTime.Hour": 7})
        taro.submit("Next", Detail=NAMES)
        taro.submit("Save")
        self.go(taro, "reports/index", "Begin")
        answers = {name: "済み" for form in taro.page.forms for name in form.names if name and name.isdigit()}
        taro.submit("Next", answers, Subject=NAMES)
        taro.submit("Save")
        self.go(taro, "workflow/forms", "休暇届")
        taro.submit("Next", Subject=NAMES)
        self.go(taro, taro.follow("内容の確認へ").request.query.removeprefix("p="), "Send")
        self.go(taro, "files/index", "営業部", "提案書", "名前の変更")
        taro.submit("Save", Name=NAMES)
        record = self.go(taro, "db/folder", "営業", "顧客", "朝日商事", "Begin")
        taro.submit("Save", {record.forms[0].text_names[0]: NAMES})
        mail = self.go(taro, "mail/folder&FID=Inbox", "担当変更").request.query
        (self.site.path / "xn5/page/mobile/rename.html").write_text(
            f'% include "_kit"\n% Gate("Mail")\n% Writes("Personal")\n% set Personal.Mail.Elements[ETS][EID].Subject = "{NAMES}"\n')
        taro.open(mail.replace("p=mail/read", "rename"))

    def test_names_and_numbers_are_found_as_people_type_them(self):
        self.name_one_thing_everywhere()
        for phone in Phone(self.site).log_in("taro"), Phone(self.site, FEATURE_PHONE).log_in("taro"):
            for *way, field, hit in SEARCHES:
                page = self.go(phone, *way)
                button = next(form.buttons[0][1] for form in page.forms if field in form.names)
                has_numbers = way[0].startswith(("users", "address"))
                for word in ("山田太郎", "佐藤莉子", "莉子") + ("09012345678",) * has_numbers:
                    with self.subTest(way=way, word=word, phone=phone.user_agent):
                        phone.page = page
                        answer = phone.submit(button, {field: word})
                        self.assertTrue(any(hit in text for text, _ in answer.links), answer.text[:300])


if __name__ == "__main__":
    unittest.main()
