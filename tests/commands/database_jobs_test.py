"""The databases that an administrator makes, fills and imports with jobs."""

import os
import subprocess
import unittest

import sites

FIELDS = ('Name,Type,Options,UID,Thumbnail\n品名,String,,,\n点検,Boolean,,,\n区分,Select,"備品\n消耗品",,\n担当,User,,営業部,\n'
          '購入日,Date,,,\n始業,Time,,,\n写真,File,,,0\n価格,Number,,,\n')


def list_files(directory):
    return {path: path.stat().st_size for path in directory.rglob("*")}


class DatabaseJobsTest(unittest.TestCase):
    def setUp(self):
        self.site = self.make_site()

    def make_site(self):
        site = sites.Installation("山田 太郎\ttaro\tdemo-taro\t営業部\n鈴木 次郎\tjiro\tdemo-jiro\t開発部\n"
                                  "佐藤 花子\thanako\tdemo-hanako\n")
        self.addCleanup(site.remove)
        return site

    def manage(self, page, *arguments, table="", site=None):
        environment = {**os.environ, "X_TARVEX_PLEXON_USER_DIR": str((site or self.site).path)}
        return subprocess.run([sites.BUILD / "mobigate", "-x", "p=manage/" + page, *arguments], env=environment, check=True,
                              text=True, input=table, stdout=subprocess.PIPE).stdout.strip()

    def make_database(self):
        database = self.manage("database", "Name=備品台帳", "Account=taro")
        self.assertNotIn("Error", self.manage("fields", "Database=" + database, table=FIELDS))
        return database

    def enter(self, database, field, text):
        return self.manage("records", "Database=" + database, "Account=taro", table=f"品名,{field}\n椅子,{text}\n")

    def read(self, account, database, record=1, site=None):
        return sites.Phone(site or self.site).log_in(account).open(f"db/record&DID={database}&RID={record}")

    def test_values_are_understood_as_people_write_them_or_refused(self):
        database = self.make_database()
        for number, (field, text, shown) in enumerate((
                ("点検", "TRUE", "はい"), ("点検", "はい", "はい"), ("点検", "○", "はい"), ("点検", "1", "はい"), ("点検", "false", "いいえ"),
                ("点検", "×", "いいえ"), ("区分", "消耗品", "消耗品"), ("担当", "jiro", "鈴木 次郎"), ("担当", "山田 太郎", "山田 太郎"),
                ("購入日", "2024/05/01", "2024/5/1"), ("始業", "9:30", "9:30")), 1):
            self.assertEqual(self.enter(database, field, text), "")
            self.assertIn(f"{field} {shown}", self.read("taro", database, number).text, text)
        for field, text in ("点検", "たぶん"), ("区分", "車両"), ("担当", "田中"), ("色", "赤"), ("購入日", "24/5/1"), ("始業", "9時"), ("価格", "12円"):
            answer = self.enter(database, field, text)
            self.assertTrue(answer.startswith(("Error : 10201", "Error : 13715")) and field in answer, answer)
        self.assertEqual(self.read("taro", database, number + 1).error, 501)

    def test_a_renamed_field_keeps_its_settings(self):
        database = self.make_database()
        self.site.run_job(f"""% for Field in DB.Databases[{database}].Inner.Fields
%   if Field.Name == "区分"
%     Job.RenameField({database}, Field.OID, "種類")
%   end
% end
""")
        self.assertEqual(self.enter(database, "種類", "消耗品"), "")
        self.assertIn("種類 消耗品", self.read("taro", database).text)

    def add_calculation(self, database):
        """Adds 70 % of the price."""
        price = next(row.split("\t")[1] for row in self.manage("list").split("\n") if row.endswith("\t価格"))
        self.manage("fields", "Database=" + database, table="Name,Type,CalcType,Operand1,Operator,Number2\n"
                                                            f"割引価格,Calc,Operation,{price},Multi,0.7\n")

    def test_results_are_calculated_anew_in_all_databases_that_open(self):
        database = self.make_database()
        self.add_calculation(database)
        self.enter(database, "価格", "170000")
        self.assertIn("割引価格 119000", self.read("taro", database).text)
        self.site.run_job(f"""% for Field in DB.Databases[{database}].Inner.Fields
%   if Field.Name == "割引価格"
%     set Field.Calc.Number2 = 0.5
%   end
% end
""")
        damaged = self.manage("database", "Name=壊れた台帳", "Account=taro")
        (self.site.path / f"xn5/data/db/{damaged}.lmbx").write_bytes(b"damaged" * 1000)
        self.assertIn("not calculated: the databases " + damaged, self.manage("recalculate_databases"))
        self.assertRegex(self.manage("list"), rf"\t{damaged}\t壊れた台帳\n  フォルダ\t\d+\tデータベース\n  フィールド\t\t今は表示できません$")
        self.assertIn("割引価格 85000", self.read("taro", database).text)

    def test_a_text_that_is_no_number_is_named(self):
        database = self.make_database()
        for name in "12,500", "12個":
            self.manage("records", "Database=" + database, "Account=taro", table=f'品名\n"{name}"\n')
        field = next(row.split("\t")[1] for row in self.manage("list").split("\n") if row.endswith("\t品名"))
        answer = self.site.run_job(f'% Job.ChangeField({database}, {field}, "Type", "Number", "Name", "品名")').decode()
        self.assertIn("Error : 13955", answer)
        self.assertIn("no number in the records 2", answer)
        self.assertIn("12,500", self.read("taro", database).text)

    def test_an_imported_database_is_its_designers_until_others_are_let_in(self):
        database = self.make_database()
        self.enter(database, "区分", "備品")
        taro = sites.Phone(self.site).log_in("taro")
        taro.open(f"db/comment&DID={database}&RID=1")
        taro.submit("Attach", File=("保証書.txt", "2年間".encode()))
        taro.submit("Save", NewComment="保証書です。")

        source, files = self.site.path / f"xn5/data/db/{database}.lmbx", self.site.path / f"xn5/file/DB/{database}"
        before = list_files(self.site.path)
        other = self.make_site()
        for wrong in files.parent, files / "Comment", files / "nowhere", "/etc":
            answer = self.manage("import_database", f"File={source}", f"Files={wrong}", "Account=jiro", site=other)
            self.assertIn(f'no attachments of a database in "{wrong}"', answer)
        imported = self.manage("import_database", f"File={source}", f"Files={files}", "Account=jiro", site=other)
        self.assertEqual(list_files(self.site.path), before)

        jiro = sites.Phone(other).log_in("jiro")
        jiro.open(f"db/record&DID={imported}&RID=1")
        self.assertEqual(jiro.follow("保証書.txt").body.decode(), "2年間")
        self.assertEqual(self.read("taro", imported, site=other).error, 13722)
        self.manage("database_access", "Database=" + imported, "Group=営業部", "Rights=1", site=other)
        self.assertIn("椅子", self.read("taro", imported, site=other).text)

        # It is the other company's own now, and so is its backup.
        copy = self.manage("import_database", f"File={other.path}/xn5/data/db/{imported}.lmbx", "Account=jiro", site=other)
        self.assertEqual([self.read(account, copy, site=other).error for account in ("taro", "hanako")], [0, 13722])

    def test_a_database_comes_into_the_folder_that_is_named(self):
        database = self.make_database()
        self.site.run_job('% Job.AddDatabaseFolder("人事")')
        source = f"File={self.site.path}/xn5/data/db/{database}.lmbx"
        self.assertIn("Folder", self.manage("import_database", source, "Account=taro"))
        folder = next(row.split("\t")[1] for row in self.manage("list").split("\n") if row.endswith("\t人事"))
        self.manage("import_database", source, "Account=taro", "Folder=" + folder)
        taro = sites.Phone(self.site).log_in("taro")
        taro.open("db/folder")
        self.assertIn("備品台帳", taro.follow("人事").text)

    def test_a_database_from_a_template_has_a_designer(self):
        database = self.make_database()
        made = self.site.run_job(f'{{{{ Job.AddDatabaseFrom(Job.AddTemplate({database}, "台帳"), "車両台帳", Job.User("jiro")) }}}}').decode()
        self.enter(made, "区分", "備品")
        self.site.run_job(f'% Job.SetDatabaseAccess({made}, "All", 0)')
        self.assertEqual([self.read(account, made).error for account in ("hanako", "jiro")], [13722, 0])


if __name__ == "__main__":
    unittest.main()
