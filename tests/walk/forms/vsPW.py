def send_forms(phone):
    phone.follow("パスワードの変更")
    page = phone.submit("Change", Current="demo-taro", Password="demo-taro", Retype="demo-taro")
    assert "今とは違う" in page.text
