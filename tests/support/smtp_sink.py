"""Takes every mail: smtp_sink.py PORT DIRECTORY. Each is stored as N.eml beside its envelope N.json."""
import asyncio
import json
import pathlib
import sys

from aiosmtpd.smtp import SMTP


class Sink:
    def __init__(self, directory):
        self.directory = directory
        self.count = 0

    async def handle_RCPT(self, server, session, envelope, address, options):
        if address.startswith("nobody@"):
            return "550 No such user"
        if address.startswith("hangup@"):
            server.transport.abort()
        envelope.rcpt_tos.append(address)
        return "250 OK"

    async def handle_DATA(self, server, session, envelope):
        self.count += 1
        name = self.directory / str(self.count)
        name.with_suffix(".json").write_text(
            json.dumps({"from": envelope.mail_from, "to": envelope.rcpt_tos}))
        name.with_suffix(".eml").write_bytes(envelope.original_content)
        return "250 Taken"


async def main(port, directory):
    sink = Sink(pathlib.Path(directory))
    server = await asyncio.get_running_loop().create_server(
        lambda: SMTP(sink, data_size_limit=0), "127.0.0.1", port)
    await server.serve_forever()


asyncio.run(main(int(sys.argv[1]), sys.argv[2]))
