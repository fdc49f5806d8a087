// What files are called, where they are downloaded, and where the links inside them lead.

import { expect, test } from "@playwright/test";
import { fvResolveURL } from "../web/files/addresses";
import { fileDlURL, fileNameHTML, fileNameOf, fileTypeIconName } from "../web/files/names";

test("a file is named by its link, its address or its place", () => {
  // The digits repeat to 64 characters, a name that tells a reader nothing. The case below that
  // uses it expects 附件 in its place, with the ending kept.
  const digest = "0123456789abcdef".repeat(4);
  // A plus is a space inside a query but stays a plus in a path, and a percent sign that begins no
  // valid escape is left as it stands.
  const cases: [address: string, name: string][] = [
    ["/api/a2a/artifact?peer=lin&name=%E5%91%A8+%E6%8A%A5.md#x", "周 报.md"],
    ["/api/autonomy/chat/files/a%20b.pdf?x=1", "a b.pdf"],
    [`/api/autonomy/chat/files/${digest}.pdf`, "附件.pdf"],
    ["/api/files/dl?root=data&path=notes%2FR%26D.png", "R&D.png"],
    ["/api/matters/m1/files/100%+sure.txt", "100%+sure.txt"],
    ["/api/autonomy/chat/images/a1", "文件"],
  ];
  for (const [address, name] of cases) expect(fileNameOf(address), address).toBe(name);

  expect(fileNameHTML("a<b.tar.gz").text).toMatch(/>a&lt;b\.tar<\/span><span class="fv-ne">\.gz</);
  expect(fileNameHTML(".env").text).not.toContain("fv-ne");
  // A question mark or # may begin the tail of an address or belong to the name: the ending is
  // found in both cases, and in capitals too.
  const types = {
    "A.PDF?v=1#2": "filepdf",
    "v1.2 #3?.md": "markdown",
    "b.xlsm": "doc",
    "c.key": "slides",
    ".env": "doc",
    none: "doc",
  };
  for (const [name, type] of Object.entries(types)) expect(fileTypeIconName(name), name).toBe(type);
});

test("a download asks for the file as an attachment", () => {
  // The mark goes before the fragment, which is dropped. A dl=10 doesn't count as dl=1.
  const cases = {
    "/a#top": "/a?dl=1",
    "/a?b=1#top": "/a?b=1&dl=1",
    "/a?dl=1&b": "/a?dl=1&b",
    "/a?dl=10": "/a?dl=10&dl=1",
    "blob:http://a/1": "blob:http://a/1",
  };
  for (const [address, download] of Object.entries(cases)) expect(fileDlURL(address)).toBe(download);
});

test("addresses in a document are seen from where it lies", () => {
  Object.assign(globalThis, { location: { origin: "http://panel.test" } });
  const inData = "/api/files/dl?root=data&path=notes%2Fa.md&dl=1";
  const inMatter = "/api/matters/m1/files/plan/a.md";
  // Climbing stops at the root: four steps up from notes still give etc/passwd inside root=data.
  // The link's own query and fragment are dropped.
  const cases: [file: string, address: string, leadsTo: string][] = [
    [inData, "../img/p.png", "/api/files/dl?root=data&path=img%2Fp.png"],
    [inData, "R&D%20C++.png?x#y", "/api/files/dl?root=data&path=notes%2FR%26D+C%2B%2B.png"],
    [inData, "../../../../etc/passwd", "/api/files/dl?root=data&path=etc%2Fpasswd"],
    [inMatter, "b.png#x", "/api/matters/m1/files/plan/b.png"],
    ...["https://example.com/a.png", "/x.png", "#part", "mailto:a@b.c", ""].map(
      (address): [string, string, string] => [inData, address, address],
    ),
  ];
  for (const [file, address, leadsTo] of cases) expect(fvResolveURL(file, address), address).toBe(leadsTo);
});
