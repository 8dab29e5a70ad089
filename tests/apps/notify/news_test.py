"""News of each application, through the real pages: from the start page to the item and into the history."""

import dataclasses
import datetime
import re
import typing
import unittest

import sites
from sites import Label

TITLE = "臨時の件"


def send_message(phone):
    phone.open("messages/write")
    phone.submit("Browse", UIDGroup=Label("全員"))
    phone.submit("Send", Subject=TITLE, Data="本文", UID=Label("山田"))
    phone.follow(TITLE)


def post_on_board(phone):
    phone.open("board/post")
    phone.submit("Send", Subject=TITLE, Data="本文")


def enter_event(phone):
    phone.open(f"schedule/dates&Date=da.{datetime.date.today().year + 2}.3.1")
    phone.submit("Next")
    phone.submit("Next", Detail=TITLE)
    phone.follow("参加者を選ぶ")
    phone.submit("Next", UID=[Label("山田"), Label("鈴木")])
    phone.submit("Save")


def leave_memo(phone):
    phone.open("schedule/board")
    phone.follow("山田")
    phone.submit("Save", Whom=TITLE)


def apply_for_travel(phone):
    phone.open("workflow/forms")
    phone.follow("営業")
    phone.follow("出張")
    form = phone.page.forms[0]
    blank = {name: "1" for name, text in form.fields if name.isdigit() and not text}
    phone.submit("Next", blank, Subject=TITLE)
    phone.follow("内容の確認へ")
    phone.submit("Send")
    phone.follow(TITLE)


def assign_task(phone):
    phone.open("projects/index")
    phone.follow("産業展示会")
    phone.follow("タスクを追加")
    phone.submit("Save", Name=TITLE, Members=[Label("山田")])


def write_report(phone):
    phone.open("reports/start")
    text = re.search(rb'<textarea name="(\d+)"', phone.submit("Begin").body)[1].decode()
    phone.submit("PickReaders", {text: "本文"}, Subject=TITLE)
    phone.submit("Save", SUID=[Label("山田")])
    phone.submit("Next")
    phone.submit("Save")


def hand_over_order(phone):
    phone.open("db/folder")
    for link in "営業", "受注", "朝日商事":
        phone.follow(link)
    form = next(form for form in phone.submit("Begin").forms if "IFID" in form.names)
    seller = next(name for name, labels in form.choices.items() if any("山田" in each for each in labels))
    phone.submit("Save", {form.text_names[0]: TITLE, seller: Label("山田")})


def approve(phone):
    phone.submit("Approve")


@dataclasses.dataclass
class News:
    post: typing.Callable  # by jiro for taro; it ends on the item's page
    way: tuple = ()  # the links from the start page to the list that names it
    withdrawal: tuple = ()  # the link and the button by which jiro takes it back
    finish: typing.Callable = None  # where reading is not enough


# A deleted event and a cancelled application are news themselves, and phones delete no records, so
# these have no withdrawal here.
NEWS = {
    "message": News(send_message, withdrawal=("全員から削除", "Delete")),
    "board": News(post_on_board, withdrawal=("この掲示を削除", "Delete")),
    "event": News(enter_event, way=("予定の更新通知",)),
    "phone memo": News(leave_memo, way=("あなた宛ての通知",)),
    "workflow": News(apply_for_travel, way=("あなた宛ての通知",), finish=approve),
    "report": News(write_report, withdrawal=("削除", "Sure")),
    "record": News(hand_over_order, way=("更新の通知",)),
    "task": News(assign_task, way=("産業展示会",), withdrawal=("削除", "Sure")),
}


class NewsTest(unittest.TestCase):
    def setUp(self):
        self.site = sites.Installation()
        self.addCleanup(self.site.remove)

    def post(self, name):
        """Answers both phones, on an installation where the title has not been used."""
        site = sites.Installation(copy_of=self.site)
        self.addCleanup(site.remove)
        sender, reader = sites.Phone(site).log_in("jiro"), sites.Phone(site).log_in("taro")
        NEWS[name].post(sender)
        return sender, reader

    def is_told(self, reader, way):
        page = reader.open("i")
        for link in way:
            if not any(link in text for text, _ in page.links):
                return False
            page = reader.follow(link)
        return TITLE in page.text

    def is_listed(self, reader, *targets):
        return any(TITLE in reader.open(target).text for target in targets)

    def test_what_is_opened_leaves_the_start_page_for_the_history(self):
        histories = "notify/history", "notify/history&Kind=Mention"
        for name, news in NEWS.items():
            with self.subTest(name):
                _, reader = self.post(name)
                self.assertFalse(self.is_listed(reader, *histories))
                self.assertTrue(self.is_told(reader, news.way))
                notices = reader.page.request.arguments()["p"]
                self.assertIn(TITLE, reader.follow(TITLE).text)
                if "noti" in notices:
                    self.assertIn(notices, [link.arguments().get("p") for _, link in reader.page.links])
                if news.finish:
                    news.finish(reader)
                self.assertFalse(self.is_told(reader, news.way))
                self.assertFalse(self.is_listed(reader, "notify/list"))
                self.assertTrue(self.is_listed(reader, *histories))
                self.assertIn(TITLE, reader.follow(TITLE).text)

    def test_what_is_taken_back_is_no_longer_told(self):
        for name, news in NEWS.items():
            if not news.withdrawal:
                continue
            with self.subTest(name):
                sender, reader = self.post(name)
                self.assertTrue(self.is_told(reader, news.way))
                link, button = news.withdrawal
                sender.follow(link)
                self.assertFalse(sender.submit(button).error)
                self.assertFalse(self.is_listed(reader, "notify/list"))
                self.assertFalse(self.is_told(reader, news.way))


# The pages of single items, as against those of lists and menus.
ITEM_PAGES = {"board/view", "db/record", "files/file", "mail/read", "messages/view", "notify/received",
              "projects/document", "projects/task", "reports/view", "schedule/event", "schedule/memos", "workflow/view"}
NEXT = "次のページ"


def page_of(link):
    return link.arguments()["p"]


class SampleNewsTest(unittest.TestCase):
    """What phones cannot post, the sample company has: mentions, reactions, mail and shared files."""

    def setUp(self):
        self.site = sites.Installation()
        self.addCleanup(self.site.remove)

    def list_items(self, phone, target):
        """The links to items on all pages of a list."""
        links = list(phone.open(target).links)
        while any(text == NEXT for text, _ in phone.page.links):
            links += phone.follow(NEXT).links
        return [link for _, link in links if page_of(link) in ITEM_PAGES and len(link.arguments()) > 1]

    def open_items(self, phone, *targets):
        """Answers the names of their pages."""
        pages = set()
        for target in targets:
            for item in self.list_items(phone, target):
                self.assertFalse(phone.send(item).error, f"{target}: {item}")
                pages.add(page_of(item))
        return pages

    def test_what_is_closed_to_the_user_meanwhile_leaves_the_list(self):
        phone = sites.Phone(self.site).log_in("taro")
        before = self.list_items(phone, "notify/list")
        library = next(item.arguments()["DID"] for item in before if page_of(item) == "db/record")
        self.site.run_job(f"% set DB.Databases[{library}].Inner.Access.All = 0\n", writes="in")
        self.assertEqual(self.list_items(phone, "notify/list"), [item for item in before if page_of(item) != "db/record"])

    def test_who_changes_an_item_still_goes_back_to_the_notices(self):
        for notices, title, steps in [
            ("db/notices", "顧客", ("編集する",)), ("files/changed", "座席表", ("変更",)), ("projects/news", "招待客", ("変更",)),
            ("notify/list", "新システム", ("宛先",)), ("schedule/notices", "来訪", ("変更", "件名・メモ")),
        ]:
            with self.subTest(notices):
                phone = sites.Phone(self.site).log_in("taro")
                phone.open(notices)
                phone.follow(title)
                for step in steps:
                    phone.submit(step) if "する" in step else phone.follow(step)
                self.assertFalse(phone.submit("Save").error)
                self.assertIn(notices, [link.arguments().get("p") for _, link in phone.page.links])

    def test_the_start_page_counts_what_the_lists_behind_it_show(self):
        phone = sites.Phone(self.site).log_in("taro")
        lists = {"あなた宛ての通知": "notify/list", "更新の通知": "db/notices"}

        def count(title):
            return int(re.search(title + r" (\d+)件", phone.open("i").text)[1])

        before = {title: (count(title), self.list_items(phone, target)) for title, target in lists.items()}
        mentioning, telling = (next(item.arguments()["DID"] for item in items if page_of(item) == "db/record")
                               for _, items in before.values())
        self.site.run_job(f"% set DB.Databases[{mentioning}].Inner.Access.All = 0\n", writes="in")
        self.site.run_job(f"% Job.DeleteDatabase({telling})\n")
        after = {title: count(title) for title in lists}
        for title, target in lists.items():
            dropped = len(before[title][1]) - len(self.list_items(phone, target))
            self.assertGreater(dropped, 0, title)
            self.assertEqual(after[title], before[title][0] - dropped, title)

    def test_all_news_leads_to_its_item_and_then_so_does_the_history(self):
        phone = sites.Phone(self.site).log_in("taro")
        lists = "notify/list", "notify/received", "db/notices", "files/changed", "projects/news"
        self.assertTrue(self.open_items(phone, "notify/replies"))
        self.assertEqual(self.open_items(phone, *lists, "i"), ITEM_PAGES)
        # An application waits until it is handled.
        left = {page_of(item) for target in lists for item in self.list_items(phone, target)}
        self.assertEqual(left, {"workflow/view"})
        self.assertEqual(self.open_items(phone, "notify/history", "notify/history&Kind=Mention"), ITEM_PAGES)


if __name__ == "__main__":
    unittest.main()
