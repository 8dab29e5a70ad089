import datetime

from sites import Label


def send_forms(phone):
    year = datetime.date.today().year + 2
    phone.open("board/post")
    phone.submit("Send", {"FinishDate.Year": year, "FinishDate.Month": 3, "FinishDate.Day": 31},
                 Box=Label("リーダー会議"), Subject="次回の議題【秘】", Data="予算について【秘】")
    assert f"{year}/3/31" in phone.page.text and "-1" not in phone.page.text
    phone.follow("コメントを書く")
    assert "人員についても" in phone.submit("Save", Data="人員についても【秘】", File=("人員.txt", b"1")).text
    phone.submit("Unsubscribe")
    phone.follow("この掲示を削除")
    assert "次回の議題" not in phone.submit("Delete").text
