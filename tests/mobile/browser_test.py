"""Phones use an installation: a real browser, a real web server, the real program.

browser_test.py BUILD [PICTURES]: with a second directory, pictures of the pages are left there.
"""

import base64
import json
import os
import pathlib
import socket
import subprocess
import sys
import tempfile
import time
import unittest
import urllib.error
import urllib.request

BUILD = pathlib.Path(sys.argv.pop(1)).resolve()
PICTURES = pathlib.Path(sys.argv.pop(1)) if len(sys.argv) > 1 and sys.argv[1][0] != "-" else None
SOURCE = pathlib.Path(__file__).resolve().parents[2]

SMARTPHONE = {
    "deviceMetrics": {"width": 390, "height": 844, "pixelRatio": 2.0, "touch": True, "mobile": True},
    "userAgent": "Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Chrome/120.0 Mobile Safari/537.36",
}
FEATURE_PHONE = {
    "deviceMetrics": {"width": 240, "height": 320, "pixelRatio": 2.0, "touch": False, "mobile": False},
    "userAgent": "DoCoMo/2.0 P903i(c100;TB;W24H12)",
}
WAIT = 30
ELEMENT = "element-6066-11e4-a52e-4f735466cecf"


def free_port():
    with socket.socket() as probe:
        probe.bind(("127.0.0.1", 0))
        return probe.getsockname()[1]


def wait_for(port):
    for _ in range(300):
        try:
            return socket.create_connection(("127.0.0.1", port)).close()
        except OSError:
            time.sleep(0.1)
    raise RuntimeError("no server")


class Phone:
    """A browser that shows pages as a phone does, driven from outside."""

    def __init__(self, driver_port, model):
        self.address = f"http://127.0.0.1:{driver_port}/session"
        options = {
            "args": ["--headless=new", "--no-sandbox", "--disable-gpu", "--disable-dev-shm-usage"],
            "mobileEmulation": model,
        }
        started = self.call("", {"capabilities": {"alwaysMatch": {"goog:chromeOptions": options}}})
        self.address += "/" + started["sessionId"]
        self.call("/timeouts", {"implicit": WAIT * 1000})  # for elements of pages that are on their way

    def call(self, path, data=None, method=None):
        body = None if data is None else json.dumps(data).encode()
        request = urllib.request.Request(self.address + path, body, method=method)
        request.add_header("Content-Type", "application/json")
        try:
            with urllib.request.urlopen(request, timeout=300) as answer:
                return json.load(answer)["value"]
        except urllib.error.HTTPError as error:
            raise RuntimeError(json.load(error)["value"]["message"]) from None

    def open(self, address):
        self.call("/url", {"url": address})

    def find(self, selector):
        found = self.call("/element", {"using": "css selector", "value": selector})
        return "/element/" + found[ELEMENT]

    def type(self, **fields):
        for name, text in fields.items():
            self.call(self.find(f"[name={name}]") + "/value", {"text": text})

    def click(self, selector):
        self.call(self.find(selector) + "/click", {})

    def run(self, script):
        return self.call("/execute/sync", {"script": script, "args": []})

    def shows(self, text):
        end = time.monotonic() + WAIT
        while text not in self.run("return document.body ? document.body.innerText : ''"):
            if time.monotonic() > end:
                return False
            time.sleep(0.1)
        return True

    def take_picture(self, name):
        if PICTURES:
            PICTURES.mkdir(parents=True, exist_ok=True)
            (PICTURES / f"{name}.png").write_bytes(base64.b64decode(self.call("/screenshot")))

    def quit(self):
        self.call("", method="DELETE")


class BrowserTest(unittest.TestCase):
    def setUp(self):
        directory = tempfile.TemporaryDirectory()
        self.addCleanup(directory.cleanup)
        self.site = pathlib.Path(directory.name) / "site"
        subprocess.run([BUILD / "newinstall", self.site], check=True, text=True,
                       input="Renée 山田\trenee\tsecret-1\n佐藤 花子\thanako\tsecret-2\n")
        port, self.driver_port = free_port(), free_port()
        self.start(SOURCE / "tools/serve-installation", self.site, str(port), BUILD)
        self.start("chromedriver", f"--port={self.driver_port}", "--log-level=OFF")
        wait_for(port)
        wait_for(self.driver_port)
        self.address = f"http://127.0.0.1:{port}/mobigate.exe"

    def start(self, *words):
        process = subprocess.Popen(words, stdout=subprocess.DEVNULL)
        self.addCleanup(process.wait)
        self.addCleanup(process.terminate)

    def take_phone(self, model):
        phone = Phone(self.driver_port, model)
        self.addCleanup(phone.quit)
        return phone

    def log_in(self, phone, name, password):
        phone.open(self.address)
        phone.type(_Name=name, Password=password)
        phone.click("[name=_Login]")

    def log_out(self, phone):
        phone.click("[name=_Logout]")
        phone.find("[name=_Name]")

    def change_password(self, phone, old, new):
        phone.type(Current=old, Password=new, Retype=new)
        phone.click("[name=Change]")

    def set_rules(self, statements):
        job = "% System.Access(\"Job\")\n" + statements
        (self.site / "xn5/page/chronod/job.html").write_text(job)
        subprocess.run([BUILD / "mobigate", "-x", "p=job", "rw=1"], check=True,
                       env={**os.environ, "X_TARVEX_PLEXON_USER_DIR": str(self.site)})

    def test_a_day_with_a_smartphone(self):
        phone = self.take_phone(SMARTPHONE)
        phone.open(self.address)
        phone.take_picture("smartphone-login")
        self.log_in(phone, "renee", "wrong")
        self.assertTrue(phone.shows("アカウントまたはパスワードが違います"))
        phone.take_picture("smartphone-refused")
        phone.click("a.row")
        phone.type(_Name="renee", Password="secret-1")
        phone.click("[name=_Login]")
        self.assertTrue(phone.shows("Renée 山田 さん"))
        self.assertTrue(phone.run("return document.documentElement.scrollWidth <= innerWidth"))
        phone.take_picture("smartphone-start")

        phone.click("a.row")
        phone.find("[name=Current]")
        phone.take_picture("smartphone-password")
        self.change_password(phone, "secret-1", "secret-new")
        self.assertTrue(phone.shows("パスワードを変更しました"))
        self.log_out(phone)

        self.log_in(phone, "renee", "secret-new")
        self.assertTrue(phone.shows("Renée 山田 さん"))
        for session in (self.site / "xn5/session").iterdir():
            session.unlink()  # as if they had expired over night
        phone.open(self.address)
        self.assertTrue(phone.shows("Renée 山田 さん"))

    def test_a_feature_phone_gets_its_own_characters_and_keys(self):
        phone = self.take_phone(FEATURE_PHONE)
        phone.open(self.address)
        phone.take_picture("feature-phone-login")
        self.log_in(phone, "renee", "secret-1")
        self.assertTrue(phone.shows("Renée 山田"))
        self.assertEqual(phone.run("return document.characterSet"), "Shift_JIS")
        self.assertTrue(phone.shows(chr(63869)))  # the carrier's picture of a key
        self.assertEqual(phone.run("return document.querySelector('a').accessKey"), "1")
        phone.take_picture("feature-phone-start")
        phone.click("[accesskey='1']")
        phone.find("[name=Current]")
        phone.take_picture("feature-phone-password")

    def test_an_expired_password_must_change_first(self):
        self.set_rules("% set Config.PasswordConstraint.ExpirationDays = 30\n"
                       "% set Config.PasswordConstraint.AlertDays = 7\n")
        settings = self.site / "qx.ini"
        settings.write_text(f"[System]\nTimeStamp={int(time.time()) + 40 * 86400}\n")
        phone = self.take_phone(SMARTPHONE)
        self.log_in(phone, "renee", "secret-1")
        self.assertTrue(phone.shows("有効期限が切れました"))
        phone.take_picture("smartphone-expired")
        self.change_password(phone, "secret-1", "secret-new")
        self.assertTrue(phone.shows("Renée 山田 さん"))

        self.log_out(phone)
        settings.write_text(f"[System]\nTimeStamp={int(time.time()) + 65 * 86400}\n")
        self.log_in(phone, "renee", "secret-new")
        self.assertTrue(phone.shows("有効期限まで"))
        phone.take_picture("smartphone-alert")
        phone.click("[name=Cancel]")
        self.assertTrue(phone.shows("Renée 山田 さん"))

    def test_two_phones_at_once(self):
        phones = {"renee": self.take_phone(SMARTPHONE), "hanako": self.take_phone(FEATURE_PHONE)}
        for name, phone in phones.items():
            self.log_in(phone, name, {"renee": "secret-1", "hanako": "secret-2"}[name])
        self.assertTrue(phones["renee"].shows("Renée 山田"))
        self.log_out(phones["renee"])
        phones["hanako"].open(self.address)
        self.assertTrue(phones["hanako"].shows("佐藤 花子"))


if __name__ == "__main__":
    unittest.main()
