def send_forms(phone):
    phone.open("files/index")
    phone.follow("営業部")
    phone.follow("フォルダを追加")
    assert "フォルダを追加しました" in phone.submit("Save", Name="下書き【秘】").text
    phone.follow("名前の変更")
    assert "保存しました" in phone.submit("Save", Name="草稿【秘】", Memo="作業用【秘】").text
    phone.follow("移動")
    phone.follow("提案書")
    assert "フォルダを移動しました" in phone.submit("Move").text
    phone.follow("削除")
    assert "フォルダを削除しました" in phone.submit("Delete").text

    phone.follow("営業部")
    phone.follow("価格表")
    phone.follow("変更")
    assert "編集中" not in phone.submit("Unlock").text
    phone.follow("変更")
    assert "新価格表" in phone.submit("Save", Subject="新価格表【秘】", Log="改定【秘】").text
    phone.follow("移動")
    phone.follow("提案書")
    assert "ファイルを移動しました" in phone.submit("Move").text
    phone.follow("削除")
    assert "ファイルを削除しました" in phone.submit("Delete", Log="古いため【秘】").text
    assert "古いため" in phone.follow("履歴").text
