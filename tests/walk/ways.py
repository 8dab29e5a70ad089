"""The ways that a walk takes: the program's own links, and its forms.

Each file of forms/ has a function send_forms(phone), in which taro fills in an application's forms on the sample
data; a walk goes on from all that he sees there. WALK=schedule,board keeps it to those folders of pages.
"""

import os
import pathlib
import re
import runpy

import sites
from sites import Request

PAGES = sites.SOURCE / "installation/xn5/page/mobile"
FOLDERS = [name for name in os.environ.get("WALK", "").split(",") if name]
LINKS_PER_KIND = 1 if sites.IS_CHECKED else 4  # under the sanitizers a request takes ten times as long
ALIASES = dict(re.findall(r"(?m)^(\w+)=(\S+)", (PAGES / "alias.ini").read_text()))


def page_name(request):
    arguments = request.arguments()
    name = arguments.get("p") or arguments.get("page") or "i"
    return ALIASES.get(name, name)


def is_walked(name):
    return not FOLDERS or name == "i" or name.partition("/")[0] in FOLDERS


def follow_links(phone, visited):
    """Goes on from every page that the phone has seen, by a few links and searches of each kind."""
    for page in phone.history:  # which grows meanwhile
        requests = [request for _, request in page.links]
        for form in page.forms:
            if form.method == "GET":
                fields = [(name, text or "の" * (name in form.text_names)) for name, text in form.fields if name != "a"]
                requests.append(Request(sites.encode_form(fields)))
        for request in requests:
            known = visited[page_name(request), frozenset(request.arguments())]
            if is_walked(page_name(request)) and request not in known and len(known) < LINKS_PER_KIND:
                known.add(request)
                phone.send(request)


def list_form_senders():
    files = sorted(pathlib.Path(__file__).parent.glob("forms/*.py"))
    return [runpy.run_path(str(file))["send_forms"] for file in files if is_walked(file.stem)]
