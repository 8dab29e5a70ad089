"""The other side of vCards. `write` prints one as vobject makes it; `read FILE` prints the decoded lines of ours."""

import quopri
import sys

import vobject


def write():
    card = vobject.vCard()
    card.add("n").value = vobject.vcard.Name(family="髙橋", given="美咲")
    card.add("fn").value = "別の 名前"
    card.add("org").value = ["青葉商事", "営業部", "第一課"]
    card.add("title").value = "課長"
    card.add("note").value = "a=41 ends in ="
    for name, value, types in (
        ("email", "home@x.example", ["INTERNET"]),
        ("email", "work@x.example", ["INTERNET", "WORK"]),
        ("tel", "03-1", ["WORK", "VOICE"]),
        ("tel", "03-2", ["WORK", "FAX"]),
        ("url", "http://x.example/?id=41", ["WORK"]),
        ("adr", vobject.vcard.Address(street="1-2", city="港区", region="東京都", code="100"), ["WORK"]),
    ):
        line = card.add(name)
        line.value, line.params["TYPE"] = value, types
    sys.stdout.buffer.write(card.serialize().encode())


def read(path):
    with open(path, "rb") as file:
        text = file.read()
    for line in text.replace(b"=\r\n", b"").splitlines():
        name, _, value = line.partition(b";ENCODING=QUOTED-PRINTABLE:")
        if value:
            sys.stdout.buffer.write(name + b":" + quopri.decodestring(value).decode("cp932").encode() + b"\n")


{"write": write, "read": read}[sys.argv[1]](*sys.argv[2:])
