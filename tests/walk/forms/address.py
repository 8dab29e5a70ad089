def send_forms(phone):
    phone.open("address/index")
    phone.submit("検索", Word="青木")
    phone.follow("青木")
    assert "購買部長".encode() in phone.follow("名刺.txt").body
