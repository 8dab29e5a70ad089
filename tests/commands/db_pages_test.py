"""The pages of the databases: who may see and change what, forms, locks and tasks."""

import re
import unittest

import sites
from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest
from sites import Label, Request

SECRET = "【秘】"
PLACES = {"顧客": ["営業"], "受注": ["営業"], "案件": ["営業", "商談"], "経費": [], "問い合わせ": [], "人事": ["総務"]}


def open_library(phone, name, *links):
    phone.open("db/folder")
    for link in (*PLACES[name], name, *links):
        page = phone.follow(link)
    return page


def find_ids(page):
    arguments = page.request.arguments()
    return f"DID={arguments['DID']}&RID={arguments['RID']}"


def list_records(page):
    return [link.arguments()["RID"] for _, link in page.links if link.arguments().get("p") == "db/record"]


def name_of(page, label):
    """That of the input under the label, on a record's form."""
    return re.search(label + r'[^<]*</span>\s*<input type="hidden" name="IFID" value="(\d+)"', page.body.decode("cp932"))[1]


def post(phone, target, **fields):
    return phone.send(Request("p=" + target, (*fields.items(), ("_End", "1"))))


class PagesTest(unittest.TestCase):
    def setUp(self):
        self.site = sites.Installation()
        self.addCleanup(self.site.remove)

    def phone(self, account):
        return sites.Phone(self.site).log_in(account)

    def test_list_search_record_and_forms_agree_on_who_sees_a_record(self):
        cases = (
            # library, one who sees the record, its word, who else does, who does not
            ("経費", "taro", "駐車料金", "hanako", "ken"),  # his own; the general affairs read all
            ("案件", "jiro", "全社導入", "misaki", "ken"),  # by a query of the sales
            ("人事", "hanako", "田中", "hanako", "taro"),  # in a closed folder
        )
        for library, owner, word, reader, stranger in cases:
            ids = find_ids(open_library(self.phone(owner), library, word))
            library_id, search = ids.partition("&")[0], sites.encode_form([("Text", word)])
            with self.subTest(library):
                phone = self.phone(reader)
                self.assertIn(word, phone.open("db/list&" + library_id).text)
                self.assertIn(library, phone.open("db/search&" + search).text)
                self.assertIn(word, phone.open("db/record&" + ids).text)

                if library == "案件":  # its reader may use stored queries only
                    phone.open("db/search&" + search)
                    self.assertIn("言葉で検索できません", phone.follow(library).text)

                phone = self.phone(stranger)
                for order in "", "&Sort=m", "&QID=all", "&" + search:
                    self.assertNotIn(ids.partition("RID=")[2], list_records(phone.open(f"db/list&{library_id}{order}")))
                self.assertNotIn(library, phone.open("db/search&" + search).text)
                for page in "record", "comment", "edit", "task_step", "file":
                    self.assertEqual(phone.open(f"db/{page}&{ids}").error, 13722)
                for button in "Begin", "Force", "Save":
                    self.assertEqual(post(phone, "db/edit&" + ids, **{button: "1"}).error, 13722)
                # The check and the page must read the same number from it.
                for disguise in "&RID=+", "&RID=%20", "&RID=0", "&RID=-":
                    self.assertTrue(phone.open("db/record&" + ids.replace("&RID=", disguise)).error)

    def test_a_reader_changes_nothing(self):
        ids = find_ids(open_library(self.phone("taro"), "経費", "駐車料金"))
        # She may even edit its design, which is no right to its records.
        hanako = self.phone("hanako")
        self.assertFalse(hanako.open("db/record&" + ids).forms)
        self.assertEqual(post(hanako, "db/edit&" + ids, Begin="1").error, 13723)

    def test_a_hidden_field_shows_nowhere_and_takes_no_value(self):
        taro, ken = self.phone("taro"), self.phone("ken")
        ids = find_ids(open_library(taro, "受注", "刷新"))
        hidden = name_of(taro.submit("Begin"), "値引きの上限")
        taro.submit("Cancel")
        search = sites.encode_form([("Text", "5%まで")])
        self.assertTrue(list_records(taro.open(f"db/list&{ids.partition('&')[0]}&{search}")))

        self.assertFalse(list_records(ken.open(f"db/list&{ids.partition('&')[0]}&{search}")))
        ken.open("db/record&" + ids)
        ken.submit("Begin")
        post(ken, "db/edit&" + ids, Save="1", IFID=hidden, **{hidden: "50%"})
        self.assertEqual(ken.open(f"db/file&{ids}&FID={hidden}&ID=1").error, 13722)
        self.assertFalse([page.request for page in ken.history if "5%まで" + SECRET in page.body.decode("cp932")])
        self.assertIn("5%まで", taro.open("db/record&" + ids).text)

    def test_a_related_value_needs_the_right_to_the_other_library(self):
        ken = self.phone("ken")
        customers = open_library(ken, "顧客").request.arguments()["DID"]
        record = open_library(ken, "受注", "刷新")
        self.assertIn("重点", record.text)
        self.assertIn("朝日商事", ken.follow("関連レコード").text)
        relations = f"DB.Databases[{record.request.arguments()['DID']}].Inner.FieldRelations"
        for shows in 0, 1:
            self.site.run_job(f"% for Each in {relations}\n% set Each.ShowLinkFL = {shows}\n% end\n", writes="in")
            page = ken.send(record.request).text
            self.assertIn("重点", page)
            self.assertEqual("関連レコード" in page, bool(shows))
        self.site.run_job(f"% set DB.Databases[{customers}].Inner.Access.All = 0\n", writes="in")
        for page in ken.send(record.request), open_library(ken, "受注"):
            self.assertNotIn("重点", page.text)
            self.assertNotIn("関連レコード", page.text)

    def test_a_file_comes_only_from_its_own_record(self):
        taro = self.phone("taro")
        other = find_ids(open_library(taro, "受注", "研修"))
        download = next(link for text, link in open_library(taro, "受注", "刷新").links if text == "注文書.txt")
        self.assertEqual(taro.send(download).body.decode(), "在庫管理システムの刷新")
        arguments = download.arguments()
        self.assertEqual(taro.open(f"db/file&{other}&FID={arguments['FID']}&ID={arguments['ID']}").error, 501)
        mailed = "page=DBDownload&did={DID}&rid={RID}&fid={FID}&fileid={ID}".format(**arguments)
        self.assertEqual(taro.send(Request(mailed)).body.decode(), "在庫管理システムの刷新")

    def test_every_order_pages_forwards_and_back_through_all_records(self):
        taro = self.phone("taro")
        orders = [link for _, link in open_library(taro, "顧客", "表示を変える").links if "Sort" in link.arguments()]
        self.assertGreaterEqual(len(orders), 10)
        for order in orders:
            pages = [list_records(taro.send(order))]
            while any("次のページ" in text for text, _ in taro.page.links):
                pages.append(list_records(taro.follow("次のページ")))
            self.assertEqual(sorted(map(int, sum(pages, []))), list(range(1, 46)), order)
            for earlier in reversed(pages[:-1]):
                self.assertEqual(list_records(taro.follow("前のページ")), earlier, order)

    def test_a_feature_phone_gets_ten_rows(self):
        phone = sites.Phone(self.site, sites.FEATURE_PHONE).log_in("taro")
        self.assertEqual(len(list_records(open_library(phone, "顧客"))), 10)

    def test_a_feature_phone_edits_a_large_record_in_parts(self):
        def list_inputs(page):
            return [value for name, value in page.forms[0].fields if name == "IFID"]

        taro = self.phone("taro")
        ids = find_ids(open_library(taro, "受注", "刷新"))
        form = taro.submit("Begin")
        taro.submit("Save", {name_of(form, label): label * 200 for label in ("件名", "顧客名", "値引きの上限")})

        phone = sites.Phone(self.site, sites.FEATURE_PHONE).log_in("taro")
        phone.open("db/record&" + ids + "&Via=db/notices")
        first = phone.submit("Begin")
        second = phone.follow("次の項目")
        self.assertEqual(list_inputs(first) + list_inputs(second), list_inputs(form))
        self.assertLess(max(len(first.body), len(second.body)), 20 * 1024)
        limit = name_of(form, "値引きの上限")
        self.assertEqual(phone.submit("Save", {limit: "5%"}).error, 0)
        self.assertIn("件名" * 200, phone.page.text)
        self.assertNotIn("値引きの上限" * 2, phone.page.text)
        self.assertIn("db/notices", [link.arguments().get("p") for _, link in phone.page.links])
        # The other part, to which the user goes back, knows nothing of that field.
        phone.page = first
        self.assertIn("保存しました。", phone.submit("Save").text)

        phone.submit("Begin")
        phone.follow("次の項目")
        resent = phone.submit("Attach", {limit: "7%"})
        self.assertEqual((list_inputs(resent), dict(resent.forms[0].fields)[limit]), (list_inputs(second), "7%"))

    def test_a_record_is_shown_without_what_lies_in_a_store_that_is_away(self):
        taro = self.phone("taro")
        for store, library, word in ("cabinet", "受注", "刷新"), ("address", "顧客", "朝日商事"):
            with self.subTest(library):
                record = open_library(taro, library, word)
                self.assertNotIn("今は表示できません", record.text)
                path = self.site.path / f"xn5/data/{store}.odbx"
                path.write_bytes(b"?" * path.stat().st_size)
                page = taro.send(record.request)
                self.assertIn(word, page.text)
                self.assertIn("今は表示できません", page.text)

    def test_a_task_leads_back_to_its_list_also_once_it_is_handled(self):
        taro = self.phone("taro")
        taro.open("db/tasks")
        taro.follow("問い合わせ")
        task = taro.follow("ライセンス")
        self.assertIn("問い合わせのタスク", taro.follow("タスクの一覧").title)
        taro.send(task.request)
        taro.submit("Begin")
        self.assertIn("処理しました", taro.submit("Save").text)
        self.assertIn("問い合わせのタスク", taro.follow("タスクの一覧").title)

    def test_a_search_counts_its_hits_on_request(self):
        taro = self.phone("taro")
        open_library(taro, "顧客")
        self.assertEqual(len(list_records(taro.submit("検索", Text="青葉 電機"))), 1)
        taro.submit("検索", Text="関")
        self.assertIn("22件", taro.follow("件数を数える").text)

    def test_a_refused_form_comes_back_as_it_was_typed(self):
        taro = self.phone("taro")
        open_library(taro, "顧客", "朝日商事")
        form = taro.submit("Begin")
        name, rank, products, memo, link = (name_of(form, label) for label in ("顧客名", "ランク", "導入製品", "メモ", "ホームページ"))
        refusal = taro.submit("Save", {name: "北斗精機", rank: Label("休眠"), products + "-1": [], products + "-3": "保守", memo: "",
                                       link + "_Alias": "採用情報"})
        self.assertEqual(refusal.error, 13952)
        self.assertIn("項目 顧客名", refusal.text)
        typed = dict(taro.submit("Again").forms[0].fields)
        self.assertEqual([typed.get(key) for key in (name, rank, products + "-1", products + "-3", memo, link + "_Alias")],
                         ["北斗精機", "休眠", None, "保守", "", "採用情報"])
        self.assertIn("休眠", taro.submit("Save", {name: "朝日物産"}).text)

        open_library(taro, "受注", "刷新")
        due = name_of(taro.submit("編集する"), "納期")
        self.assertEqual(taro.submit("Save", {due + ".Month": "2", due + ".Day": "30"}).error, 10401)
        typed = dict(taro.page.forms[0].fields)
        self.assertEqual((typed[due + ".Month"], typed[due + ".Day"]), ("2", "30"))

        open_library(taro, "経費", "駐車")
        day = "Text" + name_of(taro.submit("編集する"), "日付")
        for text in "12/27", "24/12/27":
            self.assertIn("年から入力", taro.submit("Save", {day: text}).text)
            self.assertEqual(dict(taro.submit("Again").forms[0].fields)[day], text)

    def test_a_record_is_saved_without_its_time(self):
        taro = self.phone("taro")
        open_library(taro, "受注", "刷新")
        time = name_of(taro.submit("編集する"), "搬入時刻")
        page = taro.submit("Save", {time + ".Hour": "", time + ".Minute": ""})
        self.assertFalse(page.error)
        subject = name_of(taro.submit("編集する"), "件名")
        self.assertIn("倉庫の刷新", taro.submit("Save", {subject: "倉庫の刷新"}).text)

    def test_a_choice_that_is_no_option_any_more_stays_until_its_box_is_cleared(self):
        taro = self.phone("taro")
        ids = find_ids(open_library(taro, "顧客", "朝日商事"))
        products = name_of(taro.submit("Begin"), "導入製品")
        post(taro, "db/edit&" + ids, Save="1", IFID=products, **{products + "-1": "旧製品"})
        taro.submit("Begin")
        self.assertIn("旧製品", taro.submit("Save").text)
        taro.submit("Begin")
        self.assertNotIn("旧製品", taro.submit("Save", {products + "-4": []}).text)

    def test_a_title_of_blanks_leaves_a_link_to_tap(self):
        taro = self.phone("taro")
        open_library(taro, "問い合わせ", "ライセンス")
        title = name_of(taro.submit("編集する"), "件名")
        taro.submit("Save", {title: "　"})
        self.assertIn("No.3", open_library(taro, "問い合わせ").text)

    def test_a_form_without_fields_empties_nothing(self):
        taro = self.phone("taro")
        ids = find_ids(open_library(taro, "問い合わせ", "ライセンス"))
        taro.submit("編集する")
        for page in "edit", "task_step":
            self.assertEqual(post(taro, f"db/{page}&{ids}", Save="1").error, 10204)

    def test_a_task_that_is_done_is_opened_again_by_an_edit_and_not_by_a_step(self):
        taro = self.phone("taro")
        record = open_library(taro, "問い合わせ", "請求書")
        self.assertEqual([form for form in record.forms if "db/task_step" in str(form)], [])
        status = name_of(taro.submit("編集する"), "状況")
        step = post(taro, "db/task_step&" + find_ids(record), Save="1", IFID=status, **{status: "受付"})
        self.assertIn("この状況では処理できません", step.text)
        taro.submit("編集する")
        taro.submit("Save", {status: Label("受付")})
        self.assertIn("タスクの処理", taro.submit("処理する").text)

    def test_a_form_view_without_inputs_locks_nothing(self):
        taro = self.phone("taro")
        record = open_library(taro, "受注", "刷新")
        view = next(link for text, link in record.links if text == "概要").arguments()["FVID"]
        taro.follow("概要")
        self.assertEqual(dict(taro.submit("編集する").forms[0].fields)["FVID2"], view)
        taro.submit("Cancel")

        ids = find_ids(record)
        library = re.findall(r"\d+", ids)[0]
        self.site.run_job(f"% remove DB.Databases[{library}].Inner.FormViews[{view}].FIDs\n", writes="in")
        self.assertFalse(taro.open(f"db/record&{ids}&FVID={view}").forms)
        self.assertIn("編集できる項目がありません", post(taro, f"db/edit&{ids}&FVID={view}", Begin="1").text)
        misaki = self.phone("misaki")
        self.assertIn("件名（必須）", post(misaki, f"db/edit&{ids}&FVID=all", Begin="1").text)

    def test_a_comment_and_its_file_come_only_from_their_own_record(self):
        taro = self.phone("taro")
        other = find_ids(open_library(taro, "顧客", "北斗精機"))
        download = next(link for text, link in open_library(taro, "顧客", "朝日商事").links if text == "組織図.txt")
        comment = "&RCID={RCID}&ID={ID}".format(**download.arguments())
        for page in "file", "comment":
            self.assertEqual(taro.open(f"db/{page}&{other}{comment}").error, 501)

    def test_a_change_that_takes_a_record_out_of_the_list_says_so(self):
        taro = self.phone("taro")
        open_library(taro, "受注", "表示を変える", "自分の担当", "刷新")
        page = taro.submit("Save", {name_of(taro.submit("Begin"), "担当"): "高橋 美咲"})
        self.assertIn("一覧の条件から外れました", page.text)
        self.assertEqual(len(list_records(page)), 2)

    def test_a_count_button_counts_each_user_once(self):
        taro = self.phone("taro")
        open_library(taro, "顧客", "朝日商事")
        self.assertIn("2名", taro.submit("Press").text)
        self.assertIn("2名", taro.send(taro.history[-2].request).text)
        self.assertIn("1名", taro.submit("Press").text)


class StoryTest(BrowserTest):
    def read_stored(self, ids):
        """Every value and hidden value of a record, as it is stored."""
        library, record = re.findall(r"\d+", ids)
        return self.site.run_job(f"% set Root = DB.Databases[{library}].Inner\n% set Record = Root.Records[{record}]\n"
                                 "% for Field in Root.Fields\n"
                                 "{{ Field.Name }}={{ Command.Util.ValueType(Record[Field.OID]) }}:"
                                 "{{ Record[Field.OID] }}/{{ Record.Hidden1[Field.OID] }}\n% end\n").decode("cp932", "replace")

    def test_a_form_that_is_sent_back_unchanged_changes_nothing(self):
        typist = sites.Phone(self.site).log_in("taro")
        customer = find_ids(open_library(typist, "顧客", "朝日商事"))
        typist.submit("Save", {name_of(typist.submit("Begin"), "メモ"): "\r\n二行目 <b> & \"引用\"\r\n"})
        records = [customer] + [find_ids(open_library(typist, *place)) for place in (("受注", "刷新"), ("経費", "駐車"))]
        for model in SMARTPHONE, FEATURE_PHONE:
            phone = self.take_phone(model, "taro")
            for ids in records:
                before = self.read_stored(ids)
                phone.open("db/record&" + ids)
                phone.press("編集する")
                self.assertTrue(phone.fits_screen())
                phone.press("Save")
                self.assertShows(phone, "保存しました")
                self.assertEqual(self.read_stored(ids), before)

    def test_two_users_meet_at_one_lock(self):
        ids = find_ids(open_library(sites.Phone(self.site).log_in("taro"), "受注", "刷新"))
        taro, misaki, owner = (self.take_phone(*each) for each in
                               ((SMARTPHONE, "taro"), (FEATURE_PHONE, "misaki"), (SMARTPHONE, "jiro")))
        for phone in taro, misaki, owner:
            phone.open("db/record&" + ids)
            phone.press("編集する")
        self.assertShows(misaki, "山田 太郎 さんが編集しています")
        self.assertRaises(AssertionError, misaki.find, "[name=Force]")

        owner.press("Force")
        taro.type({taro.name_of("数量"): "3"})
        taro.press("Save")
        self.assertShows(taro, "他の人が編集しています")
        owner.type({owner.name_of("数量"): "2"})
        owner.press("Save")
        self.assertShows(owner, "9,000,000円")
        taro.press("Save")
        taro.take_picture("db-conflict")
        self.assertShows(taro, "鈴木 次郎 さんが内容を変更しました")
        self.assertRegex(taro.text(), r"数量\s+保存されている内容:\s+2\s")
        taro.press("Save")
        self.assertShows(taro, "保存しました")
        misaki.press("もう一度試す")
        self.assertEqual(misaki.run("return document.getElementsByName(arguments[0])[0].value", misaki.name_of("数量")), "3")

    def test_a_task_goes_through_three_statuses_and_two_workers(self):
        taro, ken = self.take_phone(SMARTPHONE, "taro"), self.take_phone(FEATURE_PHONE, "ken")

        def count(phone):
            phone.open("db/tasks")
            return int(re.findall(r"(\d+)件", re.sub(r"期限が.*?件", "", phone.text()))[0])

        def handle(phone, worker=None):
            phone.open("db/tasks")
            phone.follow("問い合わせ")
            phone.follow("ライセンスの追加")
            phone.press("処理する")
            if worker:
                phone.choose(phone.name_of("担当"), worker)
            phone.press("Save")
            return count(taro), count(ken)

        self.assertEqual((count(taro), count(ken)), (2, 0))
        self.assertEqual(handle(taro), (1, 1))  # status and worker are suggested
        self.assertEqual(handle(ken, "山田 太郎"), (2, 0))
        self.assertEqual(handle(taro), (1, 0))
        taro.follow("問い合わせ")
        self.assertFalse(taro.shows("ライセンスの追加"))
        taro.follow("完了")
        taro.follow("ライセンスの追加")
        self.assertEqual(re.findall(r"(\S+)　担当: (\S+)", taro.text()),
                         [("完了", "山田"), ("回答待ち", "山田"), ("調査中", "田中"), ("受付", "山田")])


if __name__ == "__main__":
    unittest.main()
