from sites import Label


def send_forms(phone):
    phone.open("todos/categories")
    phone.submit("Save", Category="至急【秘】\r\nあとで【秘】")
    phone.follow("ToDoを追加")
    phone.submit("Save", Name="電話をかける【秘】", Category=Label("至急"))
    item = phone.follow("電話をかける").request.arguments()["ID"]
    assert "メモ" in phone.submit("Save", Memo="午後に【秘】").text

    assert "選択されていません" in phone.submit("Finish").text
    assert "電話をかける" not in phone.submit("Finish", ID=item).text
    assert "電話をかける" in phone.follow("完了済み").text
    assert "電話をかける" not in phone.submit("Reopen", ID=item).text
    phone.follow("未完了")
    assert "電話をかける" in phone.submit("AskDelete", ID=item).text
    assert "電話をかける" not in phone.submit("Delete").text
