"""Two people change one thing at a time: the later one learns of it before he overwrites anything."""

import unittest

from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest


class TogetherTest(BrowserTest):
    def setUp(self):
        super().setUp()
        self.taro = self.take_phone(SMARTPHONE, "taro")
        self.misaki = self.take_phone(SMARTPHONE, "misaki")

    def value(self, phone, name):
        return phone.run("return document.querySelector(`[name='${arguments[0]}']:not([type=hidden])`).value", name)

    def test_receivers_edit_one_message(self):
        taro, misaki = self.taro, self.misaki
        taro.open("messages/write")
        taro.tick("高橋")
        taro.tick("宛先の人にも変更を許可する")
        taro.type(Subject="持ち物", Data="水筒")
        taro.press("Send")
        for phone, folder in (taro, "&FID=Sent"), (misaki, ""):
            phone.open("folders/list" + folder)
            phone.follow("持ち物")
            phone.follow("本文を変更")
        misaki.type(Data="水筒\n帽子")
        misaki.press("Save")
        taro.type(Data="水筒\n手袋")
        taro.press("Save")
        taro.take_picture("together-message")
        self.assertShows(taro, "高橋 美咲 さんが内容を変更しました")


if __name__ == "__main__":
    unittest.main()
