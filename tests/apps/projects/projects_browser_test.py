"""One person plans a task and the other does it, each on another kind of phone."""

import unittest

import sites
from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest


class ProjectsTest(BrowserTest):
    def plan(self, leader):
        leader.open("projects/index")
        leader.follow("プロジェクトを作る")
        leader.run("[...document.querySelectorAll('[name=Members]')].find(box => "
                   "box.parentNode.textContent.includes('高橋')).click()")
        leader.type(Name="新人研修")
        leader.press("Save")
        leader.follow("テーマを追加")
        leader.type(Name="準備")
        leader.press("Save")
        leader.follow("タスクを追加")
        leader.type(Name="教材を作る")
        leader.tick("高橋")
        leader.press("Save")
        self.assertShows(leader, "タスクを追加しました")

    def work(self, member):
        member.open()
        member.follow("新人研修")
        member.follow("教材を作る")
        member.press("Begin")
        member.press("Complete")
        self.assertShows(member, "タスクを完了しました")
        self.assertTrue(member.fits_screen())
        member.open()
        self.assertFalse(member.shows("新人研修"))

        member.open("projects/index")
        member.follow("産業展示会")
        member.follow("出展の方針")
        member.type(Comment="資料を付けます。")
        member.attach("File", "資料.xlsx", b"contents")
        member.press("Attach")
        member.press("Save")

    def plan_and_work(self, leader, member):
        self.plan(leader)
        self.work(member)
        leader.open("projects/news")
        leader.follow("教材を作る")
        self.assertShows(leader, "完了")
        leader.open("projects/news")
        leader.follow("出展の方針")
        self.assertShows(leader, "資料を付けます。")
        self.assertEqual(leader.download("資料.xlsx"), ("資料.xlsx", b"contents"))

    def test_led_from_a_smartphone(self):
        self.plan_and_work(self.take_phone(SMARTPHONE, "jiro"), self.take_phone(FEATURE_PHONE, "misaki"))

    def test_led_from_a_feature_phone(self):
        self.plan_and_work(self.take_phone(FEATURE_PHONE, "jiro"), self.take_phone(SMARTPHONE, "misaki"))


class PagesTest(unittest.TestCase):
    def test_an_older_page_leaves_the_day_alone_that_a_colleague_has_recorded(self):
        site = sites.Installation()
        self.addCleanup(site.remove)
        member, leader = sites.Phone(site).log_in("taro"), sites.Phone(site).log_in("jiro")
        member.open("projects/index")
        for link in "産業展示会", "全タスク", "デモ機を手配する":
            member.follow(link)
        leader.send(member.page.request)
        leader.follow("変更")
        for field, button in ("Start", "Begin"), ("Finish", "Complete"):
            older = member.send(member.page.request)
            leader.submit("Save", {field + ".Year": 2020, field + ".Month": 5, field + ".Day": 1})
            leader.follow("変更")
            member.page = older
            self.assertRegex(member.submit(button).text, "すでに記録されていた.*2020/5/1")


if __name__ == "__main__":
    unittest.main()
