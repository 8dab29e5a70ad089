"""Shared files in a real browser."""

import unittest

from browser import FEATURE_PHONE, SMARTPHONE, BrowserTest

SEATING = "窓側：営業部（110）\n中央：総務部（120）\n奥：開発部（130）\n".encode()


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
        phone.choose("PID", "申請書式")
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


if __name__ == "__main__":
    unittest.main()
