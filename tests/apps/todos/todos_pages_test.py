"""The pages of to-dos: their lists over several pages, and a to-do's way from an event to the finished ones."""

import re
import unittest

import sites
from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest


def read_all_pages(phone):
    names = re.findall(r"task\d\d", " ".join(text for text, _ in phone.page.links))
    if any(text == "次のページ" for text, _ in phone.page.links):
        phone.follow("次のページ")
        names += read_all_pages(phone)
    return names


class ListsTest(unittest.TestCase):
    def test_the_pages_of_both_lists_join_and_keep_their_filters(self):
        site = sites.Installation("Taro\ttaro\tdemo-taro\n")
        self.addCleanup(site.remove)
        phone = sites.Phone(site).log_in("taro")
        names = [f"task{number:02}" for number in range(24)]
        for number, name in enumerate(names):
            phone.open("todos/edit")
            phone.submit("Save", Name=name, Priority=1 + number % 2)
        self.assertEqual(read_all_pages(phone), names[::-2] + names[-2::-2])

        phone.open("todos/list")
        for _ in range(3):
            phone.submit("Finish", ID=list(phone.page.forms[0].choices["ID"].values()))
        phone.follow("完了済み")
        self.assertCountEqual(read_all_pages(phone), names)
        phone.submit("表示する", Priority=2)
        self.assertCountEqual(read_all_pages(phone), names[1::2])

        # A change to a finished to-do leaves it finished.
        phone.follow("task")
        self.assertEqual(phone.submit("Save", Memo="later").request.arguments()["p"], "todos/finished")
        self.assertNotIn("task", phone.follow("未完了").text)


class StoryTest(BrowserTest):
    def test_a_to_do_is_entered_from_an_event_and_finished(self):
        for model, name in (SMARTPHONE, "議事録を送る"), (FEATURE_PHONE, "お礼を伝える"):
            phone = self.take_phone(model, "taro")
            phone.open("todos/edit&FromApp=Schedule&EID=1&Name=Meeting")
            phone.type(Name=name)
            phone.choose("Priority", "高")
            phone.press("Save")
            self.assertShows(phone, name)
            self.assertTrue(phone.fits_screen())

            phone.follow(name)
            phone.tick("完了")
            phone.press("Save")
            self.assertNotIn(name, phone.text())
            phone.follow("完了済み")
            self.assertTrue(phone.find("s", name))


if __name__ == "__main__":
    unittest.main()
