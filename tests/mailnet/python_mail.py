"""Reads and writes mails with Python's standard library, as a second opinion.

python_mail.py read FILE         tells what the mail says, one thing a line
python_mail.py write DIRECTORY   writes mails there
"""
import email
import pathlib
import re
import sys
from email import policy
from email.header import Header
from email.message import EmailMessage
from email.mime.application import MIMEApplication
from email.mime.multipart import MIMEMultipart
from email.mime.text import MIMEText

PHOTO = bytes(range(256)) * 300


def read(path):
    mail = email.message_from_bytes(pathlib.Path(path).read_bytes(), policy=policy.default)
    for name in ("From", "Reply-To", "To", "Cc"):
        if mail[name]:
            for address in mail[name].addresses:
                print(f"{name}: {address.display_name} <{address.addr_spec}>")
    print("Subject:", mail["Subject"])
    for part in mail.walk():
        if part.defects:
            print("defects:", part.defects)
        if part.is_multipart():
            print(part.get_content_type())
        elif part.get_filename():
            data = part.get_payload(decode=True)
            print(f"{part.get_content_type()} {part.get_filename()} {len(data)} {data == PHOTO}")
        else:
            text = part.get_content().replace("\r\n", "\n").removesuffix("\n")
            print(part.get_content_type(), re.sub(r"(.)\1{9,}", lambda run: f"{run[1]}*{len(run[0])}", text))


def write(directory):
    mail = EmailMessage()
    mail["Subject"] = "山の写真を送ります。" * 8
    mail["From"] = "山田 花子 <hanako@example.jp>"
    mail.set_content("こんにちは\n.\nended\n")
    mail.add_alternative("<p>こんにちは</p>\n", subtype="html")
    mail.add_attachment(PHOTO, maintype="image", subtype="jpeg", filename="山と川とそのほかの長い名前の写真.jpg")
    mail.add_attachment(PHOTO, maintype="image", subtype="png", filename='a "b".png')
    (directory / "utf-8").write_bytes(mail.as_bytes(policy=policy.SMTP))

    old = MIMEMultipart()
    old["Subject"] = Header("山の写真を送ります。" * 8, "iso-2022-jp")
    old["From"] = Header("山田 花子", "iso-2022-jp").encode() + " <hanako@example.jp>"
    old.attach(MIMEText("こんにちは\n.\nended\n", "plain", "iso-2022-jp"))
    photo = MIMEApplication(PHOTO, "octet-stream")
    photo.add_header("Content-Disposition", "attachment",
                     filename=("iso-2022-jp", "", "山と川.jpg".encode("iso-2022-jp").decode("ascii")))
    old.attach(photo)
    (directory / "iso-2022-jp").write_bytes(old.as_bytes(policy=policy.compat32.clone(linesep="\r\n")))


if sys.argv[1] == "read":
    read(sys.argv[2])
else:
    write(pathlib.Path(sys.argv[2]))
