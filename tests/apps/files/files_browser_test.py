"""Shared files in a real browser."""

import re
import unittest

import sites
from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest

SEATING = "窓側：営業部（110）\n中央：総務部（120）\n奥：開発部（130）\n".encode()


def read_all_pages(phone, pattern):
    names = [name for text, _ in phone.page.links for name in re.findall(pattern, text)]
    if any(text == "次のページ" for text, _ in phone.page.links):
        phone.follow("次のページ")
        names += read_all_pages(phone, pattern)
    return names


class LongListsTest(unittest.TestCase):
    def take_phone(self, users=None):
        site = sites.Installation(users)
        self.addCleanup(site.remove)
        return sites.Phone(site, sites.FEATURE_PHONE).log_in("taro")

    def add_folders(self, phone, names):
        target = phone.page.request
        for name in names:
            phone.send(target)
            phone.follow("フォルダを追加")
            phone.submit("Save", Name=name)
        return phone.send(target)

    def test_files_follow_the_last_subfolders(self):
        phone = self.take_phone()
        phone.open("files/index")
        for link in "共有フォルダ", "社内資料", "申請書式":
            phone.follow(link)
        files = read_all_pages(phone, "[^ ]+[書届]$")
        self.assertEqual(len(files), 12)
        phone.follow("社内資料")
        folder = phone.follow("申請書式").request
        names = [f"folder{number:02}" for number in range(22)]
        self.add_folders(phone, names)
        self.assertEqual(read_all_pages(phone, r"folder\d\d|[^ ]+[書届]$"), names + files)
        phone.send(folder)
        phone.follow("次のページ")
        phone.follow("次のページ")
        phone.follow("更新者")
        self.assertCountEqual(read_all_pages(phone, "[^ ]+[書届]$"), files)

    def test_groups_come_in_pages_and_so_do_the_places_for_a_move(self):
        groups = [f"group{number:02}" for number in range(24)]
        phone = self.take_phone("".join("\t".join([name, name.lower(), "demo-" + name.lower(), *part]) + "\n"
                                        for name, part in (("Taro", groups[:12]), ("Jiro", groups[12:]))))
        phone.open("files/index")
        self.assertEqual(read_all_pages(phone, r"group\d\d"), groups)
        phone.open("files/index")
        phone.follow("共有フォルダ")
        names = [f"folder{number:02}" for number in range(12)]
        self.add_folders(phone, ["moving", *names])
        phone.follow("moving")
        places = phone.follow("移動").request
        self.assertEqual(read_all_pages(phone, r"folder\d\d"), names)
        phone.send(places)
        phone.follow("ほかの場所")
        self.assertCountEqual(read_all_pages(phone, r"group\d\d"), groups)
        phone.follow("group23")
        self.assertIn("フォルダを移動しました", phone.submit("Move").text)


class SharedFilesTest(BrowserTest):
    def open_changed_file(self, model):
        phone = self.take_phone(model, "taro")
        phone.follow("更新されたファイル")
        phone.follow("座席表")
        return phone

    def download_rename_move_and_delete(self, phone):
        self.assertTrue(phone.fits_screen())
        phone.take_picture("file")
        fetched = phone.call("/execute/async", {"args": [], "script": """
            fetch(document.querySelector('.file a').href).then(async answer => arguments[0](
                [decodeURIComponent(answer.headers.get('Content-Disposition').split("''")[1]),
                 [...new Uint8Array(await answer.arrayBuffer())]]))"""})
        self.assertEqual(fetched, ["座席表.txt", list(SEATING)])

        phone.follow("変更")
        phone.type(Subject="新しい座席")
        phone.press("Save")
        phone.follow("移動")
        phone.follow("申請書式")
        phone.press("Move")
        phone.follow("申請書式")
        phone.follow("日時")
        phone.follow("新しい座席")
        phone.follow("削除")
        phone.press("Delete")
        self.assertShows(phone, "ファイルを削除しました")
        self.assertNotIn("新しい座席", phone.text())
        phone.open("files/changed")
        self.assertNotIn("座席", phone.text())

    def test_a_changed_file_on_a_smartphone(self):
        self.download_rename_move_and_delete(self.open_changed_file(SMARTPHONE))

    def test_a_changed_file_on_a_feature_phone(self):
        self.download_rename_move_and_delete(self.open_changed_file(FEATURE_PHONE))

    def test_a_folder_marks_what_is_new_until_it_is_read(self):
        phone = self.take_phone(SMARTPHONE, "taro")
        for is_new in True, False:
            phone.open("files/index")
            phone.follow("共有フォルダ")
            phone.follow("社内資料")
            self.assertEqual("新着" in phone.text(), is_new)
            phone.follow("座席表")

    def test_a_shared_page_is_saved_and_runs_nothing(self):
        phone = self.open_changed_file(SMARTPHONE)
        file_id = phone.run("return new URLSearchParams(location.search).get('ID')")
        page = b"<script>localStorage.ran = 1</script>"
        (self.site.path / "xn5/file/Cabinet" / file_id).write_bytes(page)
        self.site.run_job(f'% System.ChangeDatabaseMode("Cabinet", "rw")\n'
                          f'% set Cabinet.Files[{file_id}].FileName = "案内.html"\n')
        phone.open("files/file&ID=" + file_id)
        self.assertEqual(phone.download("案内.html"), ("案内.html", page))
        self.assertIsNone(phone.run("return localStorage.ran"))

        # Where the link leads to a page instead, that one looks like all others.
        (self.site.path / "xn5/file/Cabinet" / file_id).unlink()
        phone.follow("案内.html")
        phone.follow("トップへ")
        self.assertEqual(phone.run("return document.styleSheets.length"), 1)


if __name__ == "__main__":
    unittest.main()
