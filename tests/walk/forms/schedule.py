from sites import Label


def send_forms(phone):
    phone.open("schedule/day")
    phone.follow("予定を登録する")
    phone.submit("Next", {"SetTime.Hour": 20, "EndTime.Hour": 21})
    phone.submit("Next", Event=Label("会議"), Detail="打ち上げ【秘】", Memo="店は未定【秘】", Private=1)
    phone.follow("参加者を選ぶ")
    phone.submit("Next", UID=[Label("山田"), Label("鈴木")])
    phone.follow("設備を選ぶ")
    assert "応接室" in phone.submit("Next", FID=Label("応接室")).text
    assert "20:00～21:00" in phone.submit("Save").text

    phone.follow("コメントを書く")
    assert "地図.txt" in phone.submit("Save", Data="地図です【秘】", File=("地図.txt", "駅の北口".encode())).text
    phone.follow("変更")
    phone.follow("件名・メモ")
    assert "二次会" in phone.submit("Save", Memo="二次会あり【秘】").text

    phone.open("schedule/search")
    assert "営業定例" in phone.submit("検索", Text="定例").text
    phone.submit("検索", Text="価格決め")
    phone.follow("価格決め")
    assert "ほかの候補は削除" in phone.follow("日程を確定する").text
    phone.open("schedule/group")
    assert "社用車" in phone.submit("表示", GID=Label("すべての設備")).text

    # A draft stays, so that the walk finds the pages of an entry filled.
    phone.open("schedule/repeat")
    phone.submit("Next", {"SetTime.Hour": 7, "EndTime.Hour": 8})
    assert "毎週" in phone.submit("Next", Detail="朝の勉強会【秘】").text
