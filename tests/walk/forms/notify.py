def send_forms(phone):
    if "すべて確認済みにする" in str(phone.open("notify/replies").forms):
        assert "確認済みにしました" in phone.submit("Confirm").text
    if b'name="Item"' in phone.open("notify/list").body:
        assert "既読にしました" in phone.submit("Clear", Item="r-0-0").text
