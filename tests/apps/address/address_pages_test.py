"""The pages of the address book and of the users, on the sample data."""

import re
import unittest

from sites import Installation, Label, Phone

SECRET = "【秘】"
READERS = ("taro", "hanako", "jiro", "guest")

# Who may read what is not open to all, by the beginning of its name.
CLOSED = {
    "大野": {"taro"},
    "菊池": {"hanako"},
    "桐生": {"taro", "jiro"},
    "株式会社銀嶺": {"taro", "jiro"},
    "提携交渉先": {"taro", "jiro"},
    "部長と面識": {"taro", "jiro"},
    "よく連絡する人": {"taro"},
}


def find_link(page, text):
    return next(request for label, request in page.links if text in label)


def list_rows(page, name):
    return [label for label, request in page.links if request.arguments()["p"] == name]


class AddressPagesTest(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.site = Installation()
        cls.addClassCleanup(cls.site.remove)
        cls.phones = {account: Phone(cls.site).log_in(account) for account in READERS}

    def copy_site(self):
        site = Installation(copy_of=self.site)
        self.addCleanup(site.remove)
        return site

    def search(self, account, word, tab="個人"):
        phone = self.phones[account]
        phone.open("address/index")
        phone.submit("検索", Word=word)
        return phone.page if tab == "個人" else phone.follow(tab)

    def card_id(self, account, word, tab="個人"):
        return find_link(self.search(account, word, tab), word).arguments()["ID"]

    def list_requests(self):
        """Every page with the ids of all that is closed to somebody."""
        taro = self.phones["taro"]
        cards = [self.card_id("taro", "大野"), self.card_id("hanako", "菊池"), self.card_id("taro", "桐生"),
                 self.card_id("taro", "銀嶺", "会社"), self.card_id("taro", "朝日商事", "会社")]
        book = find_link(taro.open(f"address/person&ID={cards[2]}"), "提携交渉先").arguments()["BID"]
        item = find_link(taro.open(f"address/person&ID={cards[0]}"), "大野さん.txt").arguments()["Item"]
        query = find_link(taro.open("address/companies"), "部長と面識").arguments()["QID"]
        group = find_link(taro.open("address/mine"), "よく連絡する人").arguments()["GID"]
        yield from ("address/index", "address/mine")
        for card in cards:
            for spelling in (card, f"{card}.0", f"0{card}", f"{card}x", int(card) + 2 ** 32):
                yield from (f"address/{page}&ID={spelling}&Item={item}" for page in ("person", "company", "file"))
            yield from (f"address/company&ID={card}&Show=persons", f"AddressCompanyView&aCID={card}")
            yield from (f"address/{page}&BID=-1&First={card}&Rows=-1" for page in ("persons", "companies"))
        for place in (0, -1, book, f"{book}x"):
            yield from (f"address/{page}&BID={place}&First={first}" for page in ("persons", "companies") for first in (0, -1))
            yield from (f"address/companies&BID={place}&QID={query}", f"address/by_name&BID={place}&Head=%8B%E2&HID=-1")
            yield from (f"address/mine&BID={place}&Show={shown}&GID={group}" for shown in ("private", "charge", "group"))

    def test_each_reader_meets_exactly_what_is_open_to_him(self):
        requests = list(self.list_requests())
        for account, phone in self.phones.items():
            with self.subTest(account):
                pages = [phone.open(request) for request in requests]
                self.assertLessEqual({page.error for page in pages}, {0, 501, 10103, 15101, 15120})
                seen = " ".join(page.text for page in pages)
                self.assertEqual({name for name in CLOSED if name in seen},
                                 {name for name, readers in CLOSED.items() if account in readers})
                self.assertEqual(any("自宅の連絡先".encode() in page.body for page in pages), account == "taro")

    def test_a_word_of_a_private_person_finds_his_company_for_the_owner_alone(self):
        for account in READERS:
            found = list_rows(self.search(account, "大学の先輩", "会社"), "address/company")
            self.assertEqual(len(found), account == "taro", account)

    def test_companies_are_found_by_query_and_by_the_beginning_of_their_name(self):
        phone = self.phones["guest"]
        phone.open("address/companies")
        self.assertEqual(len(list_rows(phone.follow("製造業"), "address/company")), 7)
        phone.open("address/by_name")
        for typed in ("朝", "株式会社朝"):
            names = [row.split()[0] for row in list_rows(phone.submit("検索", Head=typed), "address/company")]
            self.assertEqual(names, ["株式会社朝日商事", "有限会社朝霧印刷"])

    def test_a_card_dials_its_numbers_sends_its_files_and_hides_disabled_fields(self):
        site = self.copy_site()
        person = self.card_id("guest", "青木")
        phone = Phone(site).log_in("guest")
        self.assertIn(b'href="tel:09055500100"', phone.open(f"address/person&ID={person}").body)
        self.assertIn("購買部長".encode(), phone.follow("名刺.txt").body)
        self.assertTrue(phone.open(f"address/file&ID={person}&Item=Image").body.startswith(b"\x89PNG"))

        site.run_job(f'% System.ChangeDatabaseMode("Address", "rw")\n'
                     f'% set Card = Address.Person.Cards[{person}]\n% set Card.Tel = "ＴＥＬ \u202d０３（５５５０）\u22120100\u202c 内線12"\n'
                     f'% set Card.Company.Fax = "03-9999"\n')
        self.assertIn(b'href="tel:0355500100"', phone.open(f"address/person&ID={person}").body)
        self.assertNotIn("03-9999", phone.follow("朝日商事").text)

    def test_each_mail_address_of_a_card_begins_a_mail_to_it(self):
        site = self.copy_site()
        person = self.card_id("taro", "青木")
        site.run_job(f'% System.ChangeDatabaseMode("Address", "rw")\n'
                     f'% set Card = Address.Person.Cards[{person}]\n'
                     '% set Card.Mail = "a+b@x.example,<c_d@y.example> \'o\'neil@z.example\'"\n')
        phone = Phone(site).log_in("taro")
        for recipient in ("a+b@x.example", "c_d@y.example", "o'neil@z.example"):
            phone.open(f"address/person&ID={person}")
            self.assertEqual(dict(phone.follow(recipient).forms[0].fields)["To"], recipient)

    def test_a_company_leads_to_a_new_report_and_lists_it_first_until_it_is_deleted(self):
        phone = Phone(self.copy_site()).log_in("taro")
        company = "address/company&ID=" + self.card_id("taro", "朝日商事", "会社")
        before = list_rows(phone.open(company), "reports/view")
        phone.follow("報告書を書く")
        text = re.search(rb'<textarea name="(\d+)"', phone.submit("Begin").body)[1].decode()
        phone.submit("Next", {text: "値引きを求められました。"}, Subject="名刺からの報告")
        phone.submit("Save")

        newest, *older = list_rows(phone.follow("株式会社朝日商事"), "reports/view")
        self.assertIn("名刺からの報告", newest)
        self.assertEqual(older, before)
        self.assertIn("値引きを求められました。", phone.follow("名刺からの報告").text)
        phone.follow("削除")
        phone.submit("Sure")
        self.assertEqual(list_rows(phone.open(company), "reports/view"), before)

    def test_how_a_user_logs_in_is_neither_shown_nor_searched(self):
        site = self.copy_site()
        site.run_job('% for Each in Users\n% set Each.Account = "hidden"\n% set Each.Smart.Mail = "hidden@x.example"\n'
                     '% set Each.NotifySmart = 1\n% end\n')
        phone = Phone(site).log_in("guest")
        phone.open("users/list")
        self.assertNotIn("hidden", phone.follow("山田").text)
        self.assertEqual(list_rows(phone.open("users/list&Word=hidden"), "users/user"), [])

    def test_a_long_list_of_users_has_pages(self):
        site = Installation("".join(f"User {number:02}\tuser{number}\tdemo-user{number}\tAll\n" for number in range(25)))
        self.addCleanup(site.remove)
        phone = Phone(site).log_in("user0")
        first = list_rows(phone.open("users/list&Word=user"), "users/user")
        self.assertEqual(first + list_rows(phone.follow("次のページ"), "users/user"), [f"User {n:02}" for n in range(25)])
        self.assertEqual(list_rows(phone.follow("前のページ"), "users/user"), first)
        self.assertEqual(list_rows(phone.open("users/list&Word=user07"), "users/user"), ["User 07"])

    def test_the_picker_keeps_what_is_chosen_and_offers_only_readable_companies(self):
        (self.site.path / "xn5/page/mobile/pick.html").write_text(
            '% include "_kit"\n% Gate("Basic")\n% if Changes("Save")\n%   Done("i")\n% end\n% Head("Pick")\n% Form("pick")\n'
            '% Companies("会社", "CID", Kit.Sent("Start"))\n% Button("Save", "Save")\n% EndForm()\n% Foot()\n')
        phone = self.phones["guest"]
        closed = self.card_id("taro", "銀嶺", "会社")
        self.assertNotIn(SECRET, phone.open(f"pick&Start={closed}").text)
        page = phone.submit("Browse", CID=Label("朝日商事"), CIDHead=Label("か行"))
        self.assertEqual([label.split()[0] for label in page.forms[0].choices["CID"]],
                         ["株式会社朝日商事", "株式会社楓システムズ", "北山工業株式会社", "株式会社小春堂"])
        # Behind a word that is not listed yet, every button lists it.
        for button, word, name in ("Browse", "いろどり", "彩デザイン"), ("Save", "つばさ", "つばさ旅行"):
            self.assertIn(name, phone.submit(button, CIDWord=word).text)


if __name__ == "__main__":
    unittest.main()
