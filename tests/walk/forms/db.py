from sites import Label


def open_library(phone, *names):
    phone.open("db/folder")
    for name in names:
        phone.follow(name)


def send_forms(phone):
    open_library(phone, "営業", "顧客", "朝日商事")
    assert "2名" in phone.submit("Press").text
    phone.follow("コメントを書く")
    assert "地図.txt" in phone.submit("Save", NewComment="来週伺います。", File=("地図.txt", b"1")).text
    phone.follow("このコメントを削除")
    assert "来週伺います" not in phone.submit("Delete").text
    phone.submit("Begin")
    phone.submit("Cancel")

    open_library(phone, "営業", "受注", "表示を変える")
    phone.submit("Save", First=Label("顧客名"))
    phone.follow("朝日商事")
    phone.submit("Begin")
    assert "見積書.txt" in phone.submit("Save", File=("見積書.txt", b"2")).text

    open_library(phone, "経費", "駐車料金")
    phone.submit("Begin")
    phone.submit("Save")

    open_library(phone, "営業", "商談", "案件", "全社導入")
    phone.submit("Begin")
    phone.submit("Save")

    open_library(phone, "自分のタスク", "問い合わせ", "ライセンス")
    phone.submit("処理する")
    assert "田中" in phone.submit("Save", NewComment="調べてください。").text
