from sites import Label


def send_forms(phone):
    phone.open("workflow/index")
    phone.follow("大阪")
    phone.submit("Approve", Comment="了解です。")
    phone.follow("プロジェクター")
    phone.follow("直して再申請する")
    phone.submit("Next", Attachment=("他社見積.txt", b"2"))
    phone.follow("伊藤 裕子")
    phone.submit("この人に決める", UID=[Label("鈴木"), Label("高橋")])
    phone.follow("佐藤 花子")
    phone.submit("この経路を省略する")
    phone.follow("内容の確認へ")
    phone.follow("他社見積")
    phone.send(phone.history[-2].request)
    old_form = phone.follow("入力を直す")
    phone.submit("ClearFiles")
    phone.submit("Next")
    confirmation = phone.follow("内容の確認へ")
    assert "申請しました" in phone.submit("Send").text
    phone.wait()
    phone.page = confirmation
    assert "すでに申請されている" in phone.submit("Send").text
    phone.page, reason = old_form, "会議室のものが故障し、修理もできないと言われたため。"
    assert reason in phone.submit("Next", Subject=reason).text
    phone.open("workflow/box&Box=Sent")

    phone.follow("プロジェクター")
    phone.follow("経路を変更")
    phone.follow("高橋")
    phone.submit("Browse", NewUserGroup=Label("開発部"))
    assert phone.submit("Save", NewUser=Label("田中")).text.count("高橋 美咲") == 1  # only as who was replaced
    phone.follow("取り消す")
    phone.submit("Stop", CancelComment="不要になりました。")
    phone.follow("送信一覧から消す")
    phone.submit("Remove")

    phone.open("workflow/forms")
    phone.follow("休暇届")
    phone.submit("Next")
    phone.follow("内容の確認へ")
    phone.follow("破棄する")
    phone.submit("Discard")
    phone.follow("タブレット")
    assert "確認済みにしました" in phone.submit("Noted").text
