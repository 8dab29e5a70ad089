"""Phones with a real browser, behind a real web server.

With the environment variable PICTURES, take_picture leaves screenshots in that directory.
"""

import atexit
import base64
import collections
import contextlib
import functools
import json
import os
import pathlib
import random
import socket
import subprocess
import tempfile
import time
import unittest
import urllib.error
import urllib.request

import sites

SMARTPHONE = {
    "deviceMetrics": {"width": 390, "height": 844, "pixelRatio": 1.0, "touch": True, "mobile": True},
    "userAgent": sites.SMARTPHONE,
}
FEATURE_PHONE = {
    "deviceMetrics": {"width": 240, "height": 320, "pixelRatio": 1.0, "touch": False, "mobile": False},
    "userAgent": sites.FEATURE_PHONE,
}
WAIT = 300
ELEMENT = "element-6066-11e4-a52e-4f735466cecf"


def free_port():
    """Not one of those that the system gives to outgoing connections, which might take it before the server does."""
    while True:
        port = random.randrange(20000, 32000)
        with contextlib.suppress(OSError), socket.socket() as probe:
            probe.bind(("127.0.0.1", port))
            return port


def wait_for(port):
    for _ in range(WAIT * 10):
        try:
            return socket.create_connection(("127.0.0.1", port)).close()
        except OSError:
            time.sleep(0.1)
    raise RuntimeError("no server")


@functools.cache
def start_driver():
    """Once for all tests of a script."""
    port = free_port()
    driver = subprocess.Popen(["chromedriver", f"--port={port}", "--log-level=OFF"], stdout=subprocess.DEVNULL)
    address = f"http://127.0.0.1:{port}"
    atexit.register(driver.wait)
    atexit.register(lambda: urllib.request.urlopen(address + "/shutdown").close())  # ends its browsers too
    wait_for(port)
    return address


class Phone:
    """A browser that shows pages as a phone does, driven from outside. What it downloads lies in `downloads`.

    Starting a browser takes longer than most tests. So who quits one leaves it to the next who wants that model,
    without its cookies, storage and history.
    """

    idle_browsers = collections.defaultdict(list)  # their addresses, by the model as text

    def __init__(self, model, site_address):
        self.site_address, self.model = site_address, model
        self.files = tempfile.TemporaryDirectory()
        self.downloads = pathlib.Path(self.files.name) / "downloads"
        idle = self.idle_browsers[str(model)]
        self.address = idle.pop() if idle else self.start_browser()
        self.command("Browser.setDownloadBehavior", behavior="allow", downloadPath=str(self.downloads))

    def start_browser(self):
        self.address = start_driver() + "/session"
        options = {
            # The command of that name is a script, and ending it would leave the browser.
            "binary": "/usr/lib/chromium/chromium-headless-shell",
            "args": ["--disable-gpu", "--disable-software-rasterizer", "--in-process-gpu", "--disable-dev-shm-usage",
                     "--enable-features=NetworkServiceInProcess2", *["--no-sandbox"] * (os.getuid() == 0)],
            "mobileEmulation": self.model,
        }
        started = self.call("", {"capabilities": {"alwaysMatch": {"goog:chromeOptions": options}}})
        return f"{self.address}/{started['sessionId']}"

    def call(self, path, data=None, method=None):
        body = None if data is None else json.dumps(data).encode()
        request = urllib.request.Request(self.address + path, body, method=method)
        request.add_header("Content-Type", "application/json")
        try:
            with urllib.request.urlopen(request, timeout=300) as answer:
                return json.load(answer)["value"]
        except urllib.error.HTTPError as error:
            raise RuntimeError(json.load(error)["value"]["message"]) from None

    def command(self, name, **parameters):
        """One of the browser's own protocol."""
        return self.call("/goog/cdp/execute", {"cmd": name, "params": parameters})

    def run(self, script, *arguments):
        return self.call("/execute/sync", {"script": script, "args": arguments})

    def open(self, target="i"):
        """A page with the query that follows it: "todos/edit&ID=5". The cookie stands in for the session."""
        self.call("/url", {"url": f"{self.site_address}?p={target}"})

    def log_in(self, account, password=None):
        self.open()
        self.type(_Name=account, Password=password or "demo-" + account)
        self.press("_Login")

    def text(self):
        return self.run("return document.body ? document.body.innerText : ''")

    def shows(self, text):
        return text in self.text()

    def find(self, selector, text=None):
        """The first element of the selector; with a text, the one that shows exactly it, else the first that holds it."""
        found = self.run("""const [selector, text] = arguments, all = [...document.querySelectorAll(selector)];
                            const shown = element => element.textContent.trim() || element.value || '';
                            return text === null ? all[0] : all.find(element => shown(element) == text || element.name == text) ||
                                                            all.find(element => shown(element).includes(text))""", selector, text)
        assert found, f"no {selector} {text or ''} on this page: {self.text()[:400]}"
        return "/element/" + found[ELEMENT]

    def name_of(self, label):
        """The name of the first field whose label begins with that text."""
        return self.run("return [...document.querySelectorAll('label')].find(label => "
                        "label.textContent.trim().startsWith(arguments[0])).control.name", label)

    def type(self, values=None, /, **more):
        for name, text in {**(values or {}), **more}.items():
            field = self.find(f'[name="{name}"]:not([type=hidden])')
            self.call(field + "/clear", {})
            self.call(field + "/value", {"text": text})

    def choose(self, name, text):
        self.call(self.find(f'select[name="{name}"] option', text) + "/click", {})

    def tick(self, label):
        self.call(self.find("label:has([type=checkbox], [type=radio])", label) + "/click", {})

    def attach(self, field, file_name, content):
        path = pathlib.Path(self.files.name) / file_name
        path.write_bytes(content)
        self.call(self.find(f'[type=file][name="{field}"]') + "/value", {"text": str(path)})

    def follow(self, text):
        self.leave_by(self.find("a", text))

    def press(self, button):
        """The button of that name or text."""
        self.leave_by(self.find("[type=submit]:not(.unseen)", button))

    def tap_twice(self, button):
        """A finger does so within 0.1 seconds, while the first answer is still on its way."""
        self.command("Network.enable")
        network = {"offline": False, "downloadThroughput": -1, "uploadThroughput": -1}
        self.command("Network.emulateNetworkConditions", latency=300, **network)
        element = self.find("[type=submit]:not(.unseen)", button)
        tap = "const [button] = arguments; button.click(); setTimeout(() => button.click(), 100)"
        self.leave_by(element, lambda: self.run(tap, {ELEMENT: element.rpartition("/")[2]}))
        self.command("Network.emulateNetworkConditions", latency=0, **network)

    def press_enter(self, name):
        """In the field of that name."""
        field = self.find(f'[name="{name}"]:not([type=hidden])')
        self.leave_by(field, lambda: self.call(field + "/value", {"text": "\ue007"}))

    def go_back(self):
        """As the browser's own button does."""
        self.call("/back", {})
        self.wait(lambda: self.run("return document.readyState == 'complete'"))

    def download(self, text):
        """Follows a link to a file, and answers its name and bytes."""
        before = set(self.downloads.glob("*"))
        self.call(self.find("a", text) + "/click", {})
        path = self.wait(lambda: next((path for path in set(self.downloads.glob("[!.]*")) - before
                                       if path.suffix != ".crdownload"), None))
        return path.name, path.read_bytes()

    def leave_by(self, element, act=None):
        self.run("window.isLeft = true")
        act() if act else self.call(element + "/click", {})
        self.wait(lambda: self.run("return !window.isLeft && document.readyState == 'complete'"))

    def wait(self, ask, seconds=WAIT, pause=0.05):
        end = time.monotonic() + seconds
        while time.monotonic() < end:
            try:
                if answer := ask():
                    return answer
            except RuntimeError:
                pass  # the page went away while it was asked
            time.sleep(pause)
        raise AssertionError("waited in vain on: " + self.text()[:400])

    def fits_screen(self):
        return self.run("return document.documentElement.scrollWidth") <= self.model["deviceMetrics"]["width"]

    def take_picture(self, name):
        if "PICTURES" not in os.environ:
            return
        size = {"width": self.model["deviceMetrics"]["width"],
                "height": self.run("return Math.ceil(document.documentElement.getBoundingClientRect().height)")}
        picture = self.command("Page.captureScreenshot", captureBeyondViewport=True,
                               clip={"x": 0, "y": 0, "scale": 1, **size})
        path = pathlib.Path(os.environ["PICTURES"], name + ".png")
        path.parent.mkdir(parents=True, exist_ok=True)
        path.write_bytes(base64.b64decode(picture["data"]))

    def quit(self):
        try:
            self.call("/url", {"url": "about:blank"})
            self.command("Page.resetNavigationHistory")
            self.command("Network.clearBrowserCookies")
            self.command("Storage.clearDataForOrigin", origin=self.site_address.rpartition("/")[0], storageTypes="all")
        except RuntimeError:  # it is still busy with leaving a page
            self.call("", method="DELETE")
        else:
            self.idle_browsers[str(self.model)].append(self.address)
        self.files.cleanup()


class BrowserTest(unittest.TestCase):
    """Serves `self.site` for each test: the sample company, or the users that a subclass names."""

    USERS = None

    def setUp(self):
        self.site = sites.Installation(self.USERS)
        self.addCleanup(self.site.remove)
        port = free_port()
        self.start(sites.SOURCE / "tools/serve-installation", self.site.path, str(port), sites.BUILD)
        wait_for(port)
        self.address = f"http://127.0.0.1:{port}/{sites.PROGRAM}"

    def start(self, *words):
        process = subprocess.Popen(words, stdout=subprocess.DEVNULL)
        self.addCleanup(process.wait)
        self.addCleanup(process.terminate)

    def take_phone(self, model, account=None):
        phone = Phone(model, self.address)
        self.addCleanup(phone.quit)
        if account:
            phone.log_in(account)
        return phone

    def assertShows(self, phone, text):
        self.assertIn(text, phone.text())
