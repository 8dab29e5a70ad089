import re

from sites import Label


def send_forms(phone):
    phone.open("reports/index")
    phone.submit("Show", Box=Label("作成済み"), Words="訪問")
    phone.follow("絞り込みをやめる")
    phone.follow("一覧に表示する項目")
    assert "コメント" in phone.submit("Save", Comment=1, Member=1, Time=1, Creator=1, SetDate=1).text

    phone.submit("Begin")
    text = re.search(rb'<textarea name="(\d+)"', phone.page.body)[1].decode()
    phone.submit("PickMembers", {text: "盛況でした【秘】"}, Subject="内覧会【秘】", Private=1)
    phone.submit("Save", SUID=[Label("山田"), Label("鈴木")])
    phone.submit("PickCompanies")
    phone.submit("Save")
    phone.submit("PickReaders")
    phone.submit("Save", SUID=[Label("高橋")])
    assert "鈴木" in phone.submit("Next").text
    assert "高橋" in phone.submit("Save").text
    assert "配置図.txt" in phone.submit("Save", Comment="配置図です【秘】", File=("配置図.txt", "【秘】".encode())).text
    phone.submit("Save", Comment="書き損じ")
    phone.follow("このコメントを削除")
    assert "書き損じ" not in phone.submit("Delete").text
    phone.submit("Unsubscribe")
    phone.submit("Subscribe")
    phone.follow("宛先")
    assert "高橋" not in phone.submit("Save", Readers=[Label("鈴木")]).text

    phone.follow("再利用")
    form = phone.submit("Begin")
    phone.submit("Next", Subject="内覧会の下書き")
    stored = phone.submit("Save")
    phone.page = form  # as a browser's way back shows it
    assert "書き直し" in phone.submit("Next", Subject="書き直し").text
    phone.page = stored
    phone.follow("公開する")
    phone.submit("Sure")
    phone.follow("削除")
    assert "内覧会の下書き" not in phone.submit("Sure").text

    phone.open("reports/search")
    assert "内覧会" in phone.submit("検索", Words="配置図").text
    phone.follow("条件を指定")
    assert "内覧会" in phone.submit("Find", IID0=Label("参加者"), Text0="鈴木", Expr0=Label("を含む")).text
    phone.open("reports/list")
    phone.submit("Show")

    # A draft stays, so that the walk finds its pages filled.
    phone.open("reports/start")
    assert "書き直し" in phone.submit("Begin").text
    phone.submit("Discard")
    phone.submit("Next", {text: "続きは明日"}, Subject="書きかけ【秘】")
    phone.open("reports/index")
    assert "続きは明日" in phone.follow("書きかけの報告書").text
