"""Phones log in to an installation: a real browser, a real web server, the real program."""

import time
import unittest

from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest


def change_password(phone, old, new):
    phone.type(Current=old, Password=new, Retype=new)
    phone.press("Change")


class LoginTest(BrowserTest):
    USERS = "Renée 山田\trenee\tsecret-1\n佐藤 花子\thanako\tsecret-2\n"

    def test_a_day_with_a_smartphone(self):
        phone = self.take_phone(SMARTPHONE)
        phone.open()
        phone.take_picture("smartphone-login")
        phone.log_in("renee", "wrong")
        self.assertShows(phone, "アカウントまたはパスワードが違います")
        phone.take_picture("smartphone-refused")
        phone.follow("ログイン画面へ")
        phone.type(Password="secret-1")
        phone.press("_Login")
        self.assertShows(phone, "Renée 山田 さん")
        self.assertTrue(phone.fits_screen())
        phone.take_picture("smartphone-start")

        phone.follow("パスワードの変更")
        phone.take_picture("smartphone-password")
        change_password(phone, "secret-1", "secret-new")
        self.assertShows(phone, "パスワードを変更しました")
        phone.press("_Logout")
        phone.call("/back", {})
        phone.wait(lambda: phone.find("[name=_Name]"))  # and not the page of before

        phone.log_in("renee", "secret-new")
        self.assertShows(phone, "Renée 山田 さん")
        for session in (self.site.path / "xn5/session").iterdir():
            session.unlink()  # as if they had expired over night
        phone.open()
        self.assertShows(phone, "Renée 山田 さん")

    def test_a_feature_phone_gets_its_own_characters_and_keys(self):
        phone = self.take_phone(FEATURE_PHONE)
        phone.log_in("renee", "secret-1")
        self.assertShows(phone, "Renée 山田")
        self.assertEqual(phone.run("return document.characterSet"), "Shift_JIS")
        phone.take_picture("feature-phone-start")
        phone.follow("パスワードの変更")
        self.assertShows(phone, chr(63888))  # the carrier's picture of the key 0
        phone.take_picture("feature-phone-password")
        phone.leave_by(phone.find("[accesskey='0']"))
        self.assertShows(phone, "Renée 山田")

    def test_an_expired_password_must_change_first(self):
        self.site.run_job("% set Config.PasswordConstraint.ExpirationDays = 30\n"
                          "% set Config.PasswordConstraint.AlertDays = 7\n")
        settings = self.site.path / "qx.ini"
        settings.write_text(f"[System]\nTimeStamp={int(time.time()) + 40 * 86400}\n")
        phone = self.take_phone(SMARTPHONE)
        phone.log_in("renee", "secret-1")
        self.assertShows(phone, "有効期限が切れました")
        phone.take_picture("smartphone-expired")
        change_password(phone, "secret-1", "secret-new")
        self.assertShows(phone, "Renée 山田 さん")

        phone.press("_Logout")
        settings.write_text(f"[System]\nTimeStamp={int(time.time()) + 65 * 86400}\n")
        phone.log_in("renee", "secret-new")
        self.assertShows(phone, "有効期限まで")
        phone.press("Cancel")
        self.assertShows(phone, "Renée 山田 さん")

    def test_two_phones_at_once(self):
        renee, hanako = self.take_phone(SMARTPHONE), self.take_phone(FEATURE_PHONE)
        renee.log_in("renee", "secret-1")
        hanako.log_in("hanako", "secret-2")
        self.assertShows(renee, "Renée 山田")
        renee.press("_Logout")
        hanako.open()
        self.assertShows(hanako, "佐藤 花子")


if __name__ == "__main__":
    unittest.main()
