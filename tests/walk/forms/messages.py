from sites import Label


def send_forms(phone):
    phone.open("messages/write")
    phone.submit("Keep", Subject="やめる件【秘】")
    phone.follow("書きかけ")
    assert "やめる件" not in phone.submit("Discard").text
    phone.open("messages/write")
    phone.submit("Keep", Subject="会議室の件【秘】", UID=Label("鈴木"))
    phone.open("users/list&GID=0")
    phone.follow("高橋")
    phone.follow("メッセージを書く")
    phone.submit("Send", Subject="別件【秘】", UID=Label("高橋"))
    phone.open("folders/index")
    phone.follow("書きかけ")
    assert "資料.txt" in phone.submit("Attach", File=("資料.txt", "中身【秘】".encode())).text
    phone.submit("Send", Data="予約しました【秘】", UseConfirm=1)
    assert "鈴木" in phone.follow("会議室の件").text

    phone.follow("本文を変更")
    assert "変更しました" in phone.submit("Save", Data="予約し直しました【秘】").text
    phone.follow("宛先を追加")
    assert "高橋" in phone.submit("Add", UID=Label("高橋")).text
    phone.follow("コメントを書く")
    assert "追伸.txt" in phone.submit("Save", Data="追伸【秘】", File=("追伸.txt", b"1")).text
    phone.follow("このコメントを削除")
    assert "追伸" not in phone.submit("Delete").text
    phone.submit("Unsubscribe")
    phone.submit("Subscribe")

    phone.follow("同じ宛先に新規作成")
    assert "資料.txt" in phone.submit("Reuse").text
    phone.submit("Send")
    assert "資料.txt" in phone.follow("Re: 会議室の件").text and "高橋" in phone.page.text
    phone.follow("全員から削除")
    assert "Re: 会議室の件" not in phone.submit("Delete").text

    phone.open("folders/list")
    phone.follow("健康診断")
    assert "に確認しました" in phone.submit("Confirm").text
    phone.open("folders/list")
    phone.follow("ロッカーの鍵")
    phone.follow("鍵の番号")
