"""News on the start page leads to its item and from there into the history, in a real browser."""

import unittest

from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest

NEWS = "新しい注文が入りました"


class NewsTest(BrowserTest):
    def read_the_news(self, model, name):
        phone = self.take_phone(model, "taro")
        self.assertLess(phone.text().index(NEWS), phone.text().rindex("メニュー"))
        self.assertTrue(phone.fits_screen())
        phone.take_picture(f"{name}-start-with-news")

        phone.follow(NEWS)
        self.assertShows(phone, "https://portal.example.com/orders/5531")
        phone.follow("トップへ")
        self.assertFalse(phone.shows(NEWS))

        phone.follow("通知の履歴")
        phone.choose("Sort", "件名")
        phone.press("並べ替える")
        self.assertShows(phone, NEWS)
        self.assertTrue(phone.fits_screen())
        phone.take_picture(f"{name}-history")

    def test_on_a_smartphone(self):
        self.read_the_news(SMARTPHONE, "smartphone")

    def test_on_a_feature_phone(self):
        self.read_the_news(FEATURE_PHONE, "feature")


if __name__ == "__main__":
    unittest.main()
