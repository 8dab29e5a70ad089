"""Looking up a customer and a colleague in a real browser, on both kinds of phone."""

import unittest

import browser


class AddressBrowserTest(browser.BrowserTest):
    def look_up_a_customer(self, phone):
        phone.follow("アドレス帳")
        phone.follow("個人")
        phone.follow("次のページ")
        self.assertShows(phone, "Miller Anna")
        phone.follow("か行")
        self.assertNotIn("Miller", phone.text())
        phone.follow("加藤")
        phone.find('a[href^="tel:090"]')
        phone.follow("北斗精機")
        self.assertShows(phone, "川崎市")
        phone.follow("中村")
        self.assertIn("p=wmSD", phone.call(phone.find("a", "nakamura@") + "/attribute/href"))

        phone.open("address/index")
        phone.type(Word="朝日商事")
        phone.press("検索")
        self.assertShows(phone, "井上 直樹")
        phone.follow("会社")
        self.assertShows(phone, "丸の内")
        self.assertNotIn("北斗精機", phone.text())

    def look_up_colleagues(self, phone):
        phone.open("users/list")
        phone.choose("GID", "開発部")
        phone.press("表示")
        phone.follow("田中")
        self.assertShows(phone, "横浜開発センター")
        phone.follow("ユーザー名簿")
        phone.type(Word="大阪支店")
        phone.press("検索")
        self.assertShows(phone, "高橋 美咲")
        self.assertNotIn("山田", phone.text())

    def test_on_both_kinds_of_phone(self):
        for model in (browser.SMARTPHONE, browser.FEATURE_PHONE):
            with self.subTest(model["userAgent"]):
                phone = self.take_phone(model, "taro")
                self.look_up_a_customer(phone)
                self.look_up_colleagues(phone)


if __name__ == "__main__":
    unittest.main()
