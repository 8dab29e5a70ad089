"""No mail server runs here, so nothing is sent or received: tests/apps/mail/ does that."""

from sites import Label


def read(phone, folder, subject):
    phone.open("mail/folder&FID=" + folder)
    return phone.follow(subject)


def send_forms(phone):
    read(phone, "Inbox", "担当変更のご挨拶")
    assert "045-555-0182" in phone.follow("名刺を見る").text
    read(phone, "Inbox", "Fwd: ")
    assert "3台導入" in phone.follow("添付されたメールを読む").text
    read(phone, "Sent", "価格表")
    assert "84,000" in phone.follow("価格表.txt").body.decode()

    read(phone, "Inbox", "お見積りのお願い")
    phone.follow("文字化けしているとき")
    assert "読み直しました" in phone.submit("Reload", Charset="ISO-2022-JP").text
    assert "注文明細.csv" in phone.submit("Begin").text
    phone.submit("Attach", File=("memo.txt", b"memo"))
    phone.submit("Pick", Recent=Label("鈴木"))
    assert "保存しました" in phone.submit("Keep").text
    assert "jiro@aoba.example" in str(phone.follow("書きかけのメール").forms)
    assert "破棄しました" in phone.submit("Discard").text
    phone.follow("メールを書く")
    assert "まだ送信していません" in phone.submit("Send", To="hanako@aoba.example", Recent=Label("鈴木")).text
    phone.submit("Pick", Recent=Label("鈴木"))
    assert dict(phone.page.forms[0].fields)["To"].count("jiro@aoba.example") == 1
    phone.open("mail/top")

    phone.follow("フォルダを追加")
    assert "追加しました" in phone.submit("Save", Name="【秘】一時保管").text
    phone.follow("フォルダの変更・削除")
    assert "移動しました" in phone.submit("Move", PID=Label("受信箱")).text
    read(phone, "Inbox", "名刺の追加発注")
    assert "へ移動しました" in phone.submit("Move", PID=Label("一時保管")).text
    phone.open("mail/top")
    phone.follow("一時保管")
    phone.follow("フォルダの変更・削除")
    phone.follow("このフォルダを削除する")
    assert "削除しました" in phone.submit("Delete").text
    read(phone, "Trash", "名刺の追加発注")
    phone.submit("Delete")
    assert "1件のメールを削除しました" in phone.submit("Confirm").text

    read(phone, "Inbox", "担当変更のご挨拶")
    assert "「ごみ箱」に入ります" in phone.submit("Spam").text
    assert "迷惑メールにしました" in phone.submit("Confirm").text
    read(phone, "Trash", "担当変更のご挨拶")
    assert "登録から外しました" in phone.submit("Move", PID=Label("受信箱")).text

    phone.open("mail/top")
    assert "価格表" in phone.submit("検索", Words="小林").text
    assert "大きい順" in phone.submit("BySize").text
