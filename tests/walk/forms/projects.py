from sites import Label


def send_forms(phone):
    phone.open("projects/index")
    phone.follow("並べ替える")
    phone.submit("Save", Top=Label("価格改定"))
    phone.follow("価格改定")
    phone.follow("調査")
    phone.follow("コピー")
    assert "原価を洗い出す" in phone.submit("Save", Name="【秘】再調査").text
    phone.follow("他社の価格")
    phone.follow("変更")
    phone.submit("Save", Memo="【秘】3社分")
    phone.follow("削除")
    assert "他社の価格" not in phone.submit("Sure").text

    phone.open("projects/index")
    phone.follow("産業展示会")
    phone.follow("全タスク")
    phone.follow("デモ機を手配する")
    phone.submit("Begin")
    phone.submit("Late")
    phone.submit("OnTime")
    phone.submit("Complete")

    phone.open("projects/index")
    phone.follow("産業展示会")
    phone.follow("出展の方針")
    assert "メモ.txt" in phone.submit("Save", Comment="賛成です。", File=("メモ.txt", b"1")).text
    phone.follow("このコメントを削除")
    assert "賛成です" not in phone.submit("Delete").text

    phone.open("projects/edit")
    phone.submit("Save", Name="勉強会")
    form = phone.follow("設定を変更")
    phone.submit("Save", Members=[Label("鈴木")])
    phone.page = form  # as a browser's way back shows it
    assert "まだ保存していません" not in phone.submit("Save", Members=[Label("鈴木")]).text
    phone.follow("テーマを追加")
    phone.submit("Save", Name="準備")
    phone.follow("タスクを追加")
    phone.submit("Save", Name="会場を予約する", Members=[Label("鈴木")])
    phone.open("projects/index")
    phone.follow("勉強会")
    for step in ("完了にする", "再開する", "削除"):
        phone.follow(step)
        phone.submit("Sure")
