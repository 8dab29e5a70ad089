from sites import Label


def send_forms(phone):
    phone.open("folders/edit")
    phone.submit("Save", Name="控え【秘】")
    phone.follow("控え")
    phone.follow("名前や場所を変更")
    assert "移動できません" in phone.submit("Move", PID=Label("控え")).text

    phone.follow("メモを書く")
    phone.submit("Save", Subject="買うもの【秘】", Data="付箋【秘】")
    memo = phone.follow("買うもの").request.arguments()["EID"]
    phone.follow("変更")
    assert "封筒" in phone.submit("Save", Data="封筒【秘】").text
    phone.follow("控え")
    assert "買うもの" not in phone.submit("Move", EID=memo, PID="Unsent").text
    phone.follow("フォルダを削除")
    assert "控え" not in phone.submit("Delete").text

    phone.submit("Refresh")
    phone.follow("下書き")
    question = phone.submit("AskDelete", EID=memo)
    assert "買うもの" not in phone.submit("ごみ箱へ移す").text
    phone.page = question  # pressed twice
    phone.submit("ごみ箱へ移す")
    assert "買うもの" in phone.open("folders/list&FID=Trash").text
    phone.follow("空にする")
    assert "買うもの" not in phone.submit("Delete").text
