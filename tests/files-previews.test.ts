// Previews of office documents and PDF files: what they keep of a document, and what they do with large ones.

import type { Page } from "@playwright/test";
import { docx, pptx, xlsx } from "../daemon/files/office";
import { pdf } from "../daemon/files/pdf";
import { zip } from "../daemon/files/zip";
import { openFile, openMadeUp } from "./files-open";
import { expect, phone, test } from "./panel";

/**
 * A locator looks its elements up anew at each use, so what a test builds on this can be held
 * while one file after another is opened.
 */
const body = (page: Page) => page.locator(".fv-body");

// The route lives in the part of the address behind the #. The test of links in a Word document
// relies on this starting point when it checks that a jump leaves the address as it was.
test.beforeEach(({ page }) => page.goto("/#/changelog"));

test("slides keep their order, with their tables and pictures", async ({ page, daemon }) => {
  await openFile(page, "文档/读书会.pptx");
  const slides = body(page).locator("section");
  await expect(slides).toHaveText([
    /1 \/ 3\s*没读完的那几本\s*每人带一本\s*说说停在了哪一页/,
    /2 \/ 3\s*上次到场\s*谁\s*哪一本\s*陈屿\s*《夜航船》/,
    /3 \/ 3\s*地点\s*江边，靠窗那张桌子/,
  ]);
  // The natural width is 0 until the picture is decoded, hence the poll. Reaching 1200 shows that
  // real image data arrived, which the mere presence of an img wouldn't.
  const picture = slides.nth(2).locator("img");
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(1200);
  // The address has to be read while the viewer is open, as the element can't be asked once Escape
  // has closed it.
  const address = await picture.getAttribute("src");
  await page.keyboard.press("Escape");
  daemon.troubled = true;
  // The two handlers are spread into then(): a fetch that succeeds gives false, one that is
  // rejected gives true. The function is sent to the page as source, so it can use nothing from
  // the test around it.
  const isGone = (url: string) => fetch(url).then(...[() => false, () => true]);
  expect(await page.evaluate(isGone, address!), "its picture is let go").toBe(true);

  // One slide more than the 300 that are shown, so that the notice must appear. Only the first
  // slide has lines; the spaces before its second line set that line deeper.
  const many = Array.from({ length: 301 }, (_, i) => ({
    title: `S${i + 1}`,
    lines: i ? [] : ["a", "      b"],
  }));
  await openMadeUp(page, "many.pptx", pptx(many));
  await expect(slides).toHaveCount(300);
  await expect(body(page)).toContainText("只显示前 300 页");
  // Only the first two paragraphs matter here. They are the lines a and b of the first slide, and
  // b has to begin 64 pixels further right.
  const [first, deepest] = await slides
    .locator("p")
    .evaluateAll((all) => all.map((p) => p.getBoundingClientRect().left));
  expect(deepest! - first!).toBe(64);
  await openMadeUp(page, "none.pptx", pptx([]));
  await expect(body(page)).toHaveText("没有幻灯片");
});

test("slides say where a chart is, and read what stands in newer forms", async ({ page }) => {
  const run = (text: string, look = "") => `<a:r><a:rPr>${look}</a:rPr><a:t>${text}</a:t></a:r>`;
  const formula =
    '<m:oMath xmlns:m="m"><m:f><m:num><m:r><m:t>a</m:t></m:r></m:num><m:den><m:r><m:t>b+c</m:t></m:r></m:den></m:f></m:oMath>';
  // This shape is marked as the title by its placeholder type and is put behind the rest of the
  // slide below, so its place in the XML can't be what brings it to the front.
  const title = `<p:sp><p:nvSpPr><p:nvPr><p:ph type="title"/></p:nvPr></p:nvSpPr><p:txBody><a:p>${run("销售")}</a:p></p:txBody></p:sp>`;
  // The chart has no text of its own and must leave a notice with a download. The words stand in
  // the Choice branch while the Fallback is empty, so a reader that takes the Fallback would lose
  // them. In the result the Wingdings letter has become an arrow, and the denominator b+c has got
  // brackets that the single a doesn't need.
  const raw = `<p:graphicFrame><a:graphic><a:graphicData><c:chart xmlns:c="c"/></a:graphicData></a:graphic></p:graphicFrame>
    <mc:AlternateContent xmlns:mc="mc"><mc:Choice><p:sp><p:txBody><a:p>${run("利润")}${run("à", '<a:sym typeface="Wingdings"/>')}${formula}</a:p></p:txBody></p:sp></mc:Choice><mc:Fallback/></mc:AlternateContent>`;
  // The title is read first, wherever it stands.
  await openMadeUp(page, "a.pptx", pptx([{ title: "", raw: raw + title }]));
  await expect(body(page).locator("section")).toHaveText(/销售\s*这里有图表\s*下载\s*利润→a\/\(b\+c\)/);
});

test("what is raised or lowered on a slide stays so, also in a table", async ({ page }) => {
  // The baseline is a share of the letter size in thousandths of a percent: 30000 raises by 30%,
  // -25000 lowers by 25%, and 0 leaves the text on its line.
  const run = (text: string, baseline = 0) => `<a:r><a:rPr baseline="${baseline}"/><a:t>${text}</a:t></a:r>`;
  const light = `<a:p>${run("3×10")}${run("8", 30000)}${run(" m/s")}</a:p>`;
  const water = `<a:p>${run("H")}${run("2", -25000)}${run("O &lt;b&gt;")}</a:p>`;
  // The same two paragraphs go into a shape and into a table cell, so that the loop below can hold
  // both to the same result.
  const raw = `<p:sp><p:txBody>${light}${water}</p:txBody></p:sp>
    <p:graphicFrame><a:graphic><a:graphicData><a:tbl><a:tr><a:tc><a:txBody>${light}${water}</a:txBody></a:tc></a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>`;
  await openMadeUp(page, "a.pptx", pptx([{ title: "常数", raw }]));
  for (const words of [body(page).locator(".fv-slide-b"), body(page).getByRole("cell")]) {
    // The text alone reads 3×108, which is why the sup and sub elements are checked as well. The
    // escaped <b> must come out as letters and not as markup.
    await expect(words).toHaveText(/^3×108 m\/s\s*H2O <b>$/);
    await expect(words.locator("sup")).toHaveText("8");
    await expect(words.locator("sub")).toHaveText("2");
  }
});

test("sheets show their cells under their letters, and say when there are more", async ({ page }) => {
  // The first cell of a row holds its number counted from 1, the others are empty: rows(1, 100) is
  // a 1 followed by 99 empty cells. The empty ones still count towards the width.
  const rows = (count: number, width: number) =>
    Array.from({ length: count }, (_, i) => Array.from({ length: width }, (_, j) => (j ? "" : i + 1)));
  // The sheets come in pairs around the limits: 2000 rows and 100 columns just fit, 2001 rows or
  // 101 columns don't. The first sheet is the one that shows on opening, so the order of the keys
  // matters to the first checks.
  await openMadeUp(
    page,
    "a.xlsx",
    xlsx({
      够长: rows(2000, 1),
      够宽: rows(1, 100),
      太长: rows(2001, 1),
      太宽: rows(1, 101),
      空的: [],
      数: [[], ["", 1.5]],
    }),
  );
  const table = body(page).getByRole("table");
  const more = body(page).getByText("只显示前 2000 行、100 列");
  // That is 2000 rows of cells and the row of letters above them.
  await expect(table.getByRole("row")).toHaveCount(2001);
  await expect(more).toHaveCount(0);
  await page.getByRole("button", { name: "够宽" }).click();
  // CV is the hundredth column: C is 3 and V is 22, and 3 × 26 + 22 = 100.
  await expect(table.getByRole("columnheader").last()).toHaveText("CV");
  await expect(more).toHaveCount(0);
  for (const name of ["太长", "太宽"]) {
    await page.getByRole("button", { name }).click();
    // Changing the sheet must not cost the button its focus, or somebody who uses the keyboard
    // would have to find the way back after each change.
    await expect(page.getByRole("button", { name }), "keeps the focus").toBeFocused();
    await expect(more).toBeVisible();
  }
  await page.getByRole("button", { name: "空的" }).click();
  await expect(body(page)).toContainText("这一页是空的");
  await page.getByRole("button", { name: "数" }).click();
  // The empty first row keeps its number, and the empty cell before 1.5 keeps column A. Without
  // them the value would seem to stand in A1 instead of B2.
  await expect(table.getByRole("row")).toHaveText([/^\s*A\s*B$/, /^1$/, /^2\s*1.5$/]);
});

test("rows that are copied out of a sheet leave its numbers and letters behind, wherever one begins", async ({
  page,
  context,
}) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  const goods = [
    ["杯子", 12],
    ["盘子", 25],
    ["碗", 8],
  ];
  await openMadeUp(page, "a.xlsx", xlsx({ 价: goods }));
  const cells = body(page).getByRole("cell");
  // It copies whatever is selected at that moment, through the keyboard as a user would, and reads
  // the clipboard back inside the page. That is what the permissions above are for.
  const copied = async () => {
    await page.keyboard.press("ControlOrMeta+C");
    return page.evaluate(() => navigator.clipboard.readText());
  };
  // Both ends of the pattern are fixed, so it can match nothing but the cell that is exactly 8,
  // the last value of the table.
  const to = (await cells.filter({ hasText: /^8$/ }).boundingBox())!;
  // The drag begins once in a cell with words and once on the number of the first row. The pattern
  // /^1$/ finds that number and passes over the value 12.
  for (const begun of ["杯子", /^1$/]) {
    const from = (await cells.filter({ hasText: begun }).boundingBox())!;
    await page.mouse.move(from.x + 2, from.y + 9);
    await page.mouse.down();
    // The pointer ends just inside the right edge of the last cell, so that the 8 is selected too.
    // The steps in between make it a drag over the rows and not one leap.
    await page.mouse.move(to.x + to.width - 2, to.y + 9, { steps: 5 });
    await page.mouse.up();
    expect(await copied(), String(begun)).toBe("杯子\t12\n盘子\t25\n碗\t8");
    await page.mouse.click(to.x + 200, to.y + 200);
    // Without something else on the clipboard, the second round could pass on what the first one
    // had copied.
    await page.evaluate(() => navigator.clipboard.writeText("something older"));
  }
  await page.keyboard.press("ControlOrMeta+A");
  expect((await copied()).trim()).toBe("杯子\t12\n盘子\t25\n碗\t8");
});

/** A workbook as other programs write it: what its first sheet holds, the formats that a cell's `s` counts, and the rest. */
function workbook(sheet: string, formats: readonly (string | number)[] = [], rest = ""): Buffer {
  const office = "http://schemas.openxmlformats.org";
  const names = `xmlns="${office}/spreadsheetml/2006/main" xmlns:r="${office}/officeDocument/2006/relationships"`;
  const type = (part: string, kind: string) =>
    `<Override PartName="/xl/${part}.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.${kind}+xml"/>`;
  // A format given as text gets a definition under the number 200 plus its place, one given as a
  // number is built in and gets none. Only quotes are escaped here, so a format in a test may hold
  // no & or <.
  const text = (format: string | number, i: number) =>
    typeof format === "string" &&
    `<numFmt numFmtId="${200 + i}" formatCode="${format.replaceAll('"', "&quot;")}"/>`;
  // Every format gets an entry here, of either kind, so that a cell with s="5" uses the sixth of
  // the list. A text in that place is number 205, while the built-in 14 stays 14.
  const look = (format: string | number, i: number) =>
    `<xf numFmtId="${typeof format === "string" ? 200 + i : format}"/>`;
  return zip({
    "[Content_Types].xml": `<Types xmlns="${office}/package/2006/content-types">${type("workbook", "sheet.main")}${type("styles", "styles")}</Types>`,
    "xl/workbook.xml": `<workbook ${names}><sheets><sheet name="一" sheetId="1"/><sheet name="二" sheetId="2" state="hidden"/></sheets>${rest}</workbook>`,
    "xl/styles.xml": `<styleSheet ${names}><numFmts>${formats.map(text).filter(Boolean).join("")}</numFmts><cellXfs>${formats.map(look).join("")}</cellXfs></styleSheet>`,
    "xl/worksheets/sheet1.xml": `<worksheet ${names}>${sheet}</worksheet>`,
    "xl/worksheets/sheet2.xml": `<worksheet ${names}><sheetData/></worksheet>`,
  });
}

/** The texts of the rows, without the letters and numbers around them. */
const cellsOf = (page: Page) =>
  body(page)
    .locator("tbody tr")
    .evaluateAll((rows) => rows.map((row) => [...row.children].slice(1).map((cell) => cell.textContent)));

test("dates and numbers in a sheet look as they do in a Chinese Excel", async ({ page }) => {
  // Whole days count the date and the fraction counts the time: 46086 is 5 March 2026, and 0.5882
  // × 24 is 14.117 hours, so 14:07.
  const DAY = 46086.5882;
  // Some results need a little arithmetic. In [h]:mm the hours run past a day, so 1.75 days are
  // 42:00. In 0!.0,"万" the comma divides by 1000, which leaves 123 of 123456, and the point is
  // then set as a mere sign before the last digit: 12.3万.
  const cases: [format: string | number, value: number, shown: string][] = [
    // Only a number stands for these.
    [14, DAY, "2026/3/5"],
    [22, DAY, "2026/3/5 14:07"],
    [31, DAY, "2026年3月5日"],
    [57, DAY, "2026年3月"],
    [58, DAY, "3月5日"],
    ["[$-F800]dddd, mmmm dd, yyyy", DAY, "2026年3月5日"],
    ["[$-F400]h:mm:ss AM/PM", 0.5, "12:00:00"],
    ["[$-804]aaaa;@", DAY, "星期四"],
    ["上午/下午h:mm", DAY, "下午2:07"],
    ["[h]:mm", 1.75, "42:00"],
    // As scripts write them, without Excel's quotes.
    ["yyyy年mm月dd日", DAY, "2026年03月05日"],
    ["yyyy.m.d 周aaa", DAY, "2026.3.5 周四"],
    ["¥#,##0.00", -1234.5, "-¥1,234.50"],
    ['_ ¥* #,##0.00_ ;_ ¥* -#,##0.00_ ;_ ¥* "-"??_ ;_ @_ ', 1234.5, "¥1,234.50"],
    ['0!.0,"万"', 123456, "12.3万"],
    ['G/通用格式"人"', 15, "15人"],
    ['[DBNum2][$-804]General"元整"', 100010805, "壹亿零壹万零捌佰零伍元整"],
    ['[DBNum1][$-804]yyyy"年"m"月"d"日"', 46387, "二〇二六年十二月三十一日"],
    // The number of an order is read to its last digit.
    ["General", 202412010001, "202412010001"],
    ["General", 0.1 + 0.2, "0.3"],
  ];
  // Row, style and expected text share one index. The formats below are taken from the same list
  // in the same order, and a filter or a sort on either side would pair values with the wrong
  // formats.
  const rows = cases.map(([, value], i) => `<row><c s="${i}"><v>${value}</v></c></row>`);
  const formats = cases.map(([format]) => format);
  await openMadeUp(page, "a.xlsx", workbook(`<sheetData>${rows.join("")}</sheetData>`, formats));
  // Reading the cells doesn't wait for them to appear, so this line has to.
  await expect(body(page).locator("td").first()).toBeVisible();
  expect(await cellsOf(page)).toEqual(cases.map(([, , shown]) => [shown]));
});

test("a sheet hides what Excel hides, and shows what nobody has counted yet", async ({ page }) => {
  const text = (words: string) => `<c t="inlineStr"><is><t>${words}</t></is></c>`;
  // Cells without an address count on from the one before, so the two empty cells in row 4 are
  // needed to bring the error to column D. Column B and row 3 are hidden; row 4 is merged from A
  // to C.
  const sheet = `<cols><col min="2" max="2" hidden="1"/></cols><sheetData>
    <row r="1">${text("一张表的标题，比它下面的每一列都长")}</row>
    <row r="2">${text("合计")}${text("藏起来的")}<c><f>SUM(A1:A9)</f><v></v></c><c><f>1-1</f><v>0</v></c></row>
    <row r="3" hidden="1">${text("藏起来的")}</row>
    <row r="4">${text("应发")}<c/><c/><c t="e"><f>1/0</f><v>#DIV/0!</v></c></row>
    <row r="5"><c s="0"><v>-5</v></c></row></sheetData>
    <mergeCells><mergeCell ref="A4:C4"/></mergeCells>`;
  // The second half of the format is for negative numbers and writes no minus: -5 becomes 5.00,
  // and its colour is the one thing that tells it from plus five.
  const red = ["0.00;[Red]0.00"];
  // The workbook asks to be calculated on opening, so the 0 stored beside 1-1 isn't taken as a
  // result. The formula is shown instead, as it is for the sum that has no value at all.
  await openMadeUp(page, "a.xlsx", workbook(sheet, red, '<calcPr fullCalcOnLoad="1"/>'));
  await expect(body(page).locator("thead th")).toHaveText(["", "A", "C", "D"]);
  await expect(body(page).getByRole("button", { name: "二" })).toHaveCount(0);
  // Hidden cells are left out altogether and not shown empty. The long title takes the whole row
  // as one cell, and the merged cell stands for A and C, which leaves two cells in the row of 应发.
  expect(await cellsOf(page)).toEqual([
    ["一张表的标题，比它下面的每一列都长"],
    ["合计", "=SUM(A1:A9)", "=1-1"],
    ["应发", "#DIV/0!"],
    ["5.00", "", ""],
  ]);
  const colour = (words: string) =>
    body(page)
      .getByText(words)
      .evaluate((cell) => getComputedStyle(cell).color);
  expect(await colour("5.00"), "red is all that says minus").not.toBe(await colour("合计"));
});

test("an .xls that is a web page or a text is shown as what it is", async ({ page, daemon }) => {
  // 姓名 and 张三 in GBK, as a school's program writes them.
  const [name, student] = ["d0d5c3fb", "d5c5c8fd"].map((hex) => Buffer.from(hex, "hex").toString("latin1"));
  await openMadeUp(page, "a.xls", Buffer.from(`${name}\t95\r\n${student}\t8\r\n`, "latin1"));
  await expect(body(page).locator("tr")).toHaveText(["姓名95", "张三8"]);
  // The number has 19 digits, more than a JavaScript number holds exactly (about 9 × 10^15), so it
  // has to stay text the whole way to keep its last digits.
  const table = `<table><tr><td>${name}</td><td>6222021234567890123</td></tr></table>`;
  await openMadeUp(page, "b.xls", Buffer.from(table, "latin1"));
  await expect(body(page).frameLocator("iframe").getByRole("cell")).toHaveText([
    "姓名",
    "6222021234567890123",
  ]);
  const sheet = `<?xml version="1.0"?><Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet" xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet"><Worksheet ss:Name="一"><Table><Row><Cell><Data ss:Type="String">张三</Data></Cell></Row></Table></Worksheet></Workbook>`;
  await openMadeUp(page, "c.xls", sheet);
  await expect(body(page).getByRole("cell", { name: "张三" })).toBeVisible();
  daemon.troubled = true;
  // 600 bytes that run from 0 to 250 and begin again: neither a workbook nor a page nor a readable
  // text, so all that is left is the message.
  await openMadeUp(page, "d.xls", Buffer.from(Array.from({ length: 600 }, (_, i) => i % 251)));
  await expect(body(page)).toContainText("打不开");
});

test("a table in a text keeps commas, quotes and line ends inside its cells", async ({ page }) => {
  // One text with three kinds of line end: CRLF after d, a lone CR after 1, LF at the close. The
  // CRLF inside the quotes belongs to its cell and comes out as LF. The mark at the very beginning
  // must not stick to the a, and the tab in front of 2 is dropped.
  const text = '\ufeffa,"b, ""c""\r\nd"\r\n1\r"\t2",3,4\n';
  await openMadeUp(page, "a.csv", text);
  const rows = body(page).locator("tr");
  await expect(rows).toHaveCount(3);
  expect(
    await rows.evaluateAll((all) => all.map((row) => [...row.children].map((cell) => cell.textContent))),
  ).toEqual([["a", 'b, "c"\nd'], ["1"], ["2", "3", "4"]]);
  // In a .tsv the comma is an ordinary character, so a,b stays one cell. With 2001 lines the last
  // is cut off, and the notice has to say so.
  await openMadeUp(page, "b.tsv", "a,b\tc\n".repeat(2001));
  await expect(rows).toHaveCount(2000);
  await expect(rows.last()).toHaveText("a,bc");
  await expect(body(page)).toContainText("只显示前 2000 行");
  // Given a text, replace() takes out the first comma alone. The first line thus has just a
  // semicolon and the others have both signs, yet all must be split at the semicolon. Exactly 2000
  // lines fit without a notice.
  await openMadeUp(page, "c.csv", "a;b,5\n".repeat(2000).replace(",", ""));
  await expect(rows.last().getByRole("cell")).toHaveText(["a", "b,5"]);
  await expect(body(page).locator(".fv-cut")).toHaveCount(0);
});

test("a Word document jumps inside itself, and only its web links lead out", async ({ page }) => {
  await openFile(page, "文档/租房合同.docx");
  await page.getByRole("link", { name: "第七条在第二页" }).click();
  await expect(page.getByText("第七条　提前退租")).toBeInViewport();
  // The panel keeps its route behind the #, so a jump that set the address in the usual way would
  // leave the page. The target has to come into view with the address untouched.
  await expect(page).toHaveURL(/#\/changelog$/);
  await expect(page.getByRole("link", { name: "房屋租赁条例" })).toHaveAttribute("target", "_blank");
  await openMadeUp(
    page,
    "a.docx",
    docx([
      { link: "server", to: "/api/auth/logout" },
      { link: "mail", to: "mailto:a@b.c" },
    ]),
  );
  await expect(body(page).getByText("server")).toBeVisible();
  // The list is compared as a whole: the link to a path on the server is there as plain words, as
  // the line above shows, but isn't a link.
  await expect(body(page).getByRole("link")).toHaveText(["mail"]);
});

test("words in forms, fields, guides and groups of a Word document are all there", async ({ page }) => {
  const run = (text: string, look = "") => `<w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r>`;
  const control = (content: string) => `<w:sdt><w:sdtPr/><w:sdtContent>${content}</w:sdtContent></w:sdt>`;
  const cell = (text: string) => `<w:tc><w:p>${run(text)}</w:p></w:tc>`;
  // There is no result between the beginning and the end of this field. What is shown has to be
  // worked out from its code.
  const field = (code: string) =>
    `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>${code}</w:instrText></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>`;
  // A box in an old form, whose state is inside the field itself. A bare checked element means
  // ticked, a default of 0 means not ticked.
  const tick = (state: string) =>
    `<w:r><w:fldChar w:fldCharType="begin"><w:ffData><w:checkBox>${state}</w:checkBox></w:ffData></w:fldChar></w:r>`;
  const box = (text: string) =>
    `<v:rect style="left:0;top:0;width:500;height:500"><v:textbox><w:txbxContent><w:p>${run(text)}</w:p></w:txbxContent></v:textbox></v:rect>`;
  // The place may carry attributes, as in anchor behindDoc="1". The closing tag may not, so it
  // takes the part before the first space.
  const picture = (data: string, place = "inline") =>
    `<w:r><w:drawing><wp:${place}><a:graphic><a:graphicData><pic:pic><pic:blipFill>${data}</pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:${place.split(" ")[0]}></w:drawing></w:r>`;
  // Each pair gives a piece of a paragraph and the text that it must leave. Letters that stand
  // outside a run, such as the 图 before the numbered field, aren't shown. Of words that were
  // moved, the new place counts and the old one doesn't.
  const cases: [xml: string, shown: string][] = [
    [
      `<w:tbl><w:tr>${control(cell("张三"))}</w:tr>${control(`<w:tr>${cell("经历")}</w:tr>`)}</w:tbl>`,
      "张三经历",
    ],
    [`图<w:fldSimple w:instr="SEQ 图">${run("7")}</w:fldSimple>`, "7"],
    [`${run("付给")}<w:moveTo>${run("乙方")}</w:moveTo><w:moveFrom>${run("甲方")}</w:moveFrom>`, "付给乙方"],
    [
      `<w:r><w:ruby><w:rt>${run("chūn")}</w:rt><w:rubyBase>${run("春")}</w:rubyBase></w:ruby></w:r>`,
      "春chūn",
    ],
    [
      `<w:r><w:pict><v:group style="width:200pt;height:50pt" coordsize="1000,1000">${box("李小明")}</v:group></w:pict></w:r>`,
      "李小明",
    ],
    [`${tick("<w:checked/>")}${run("已婚")}${tick('<w:default w:val="0"/>')}${run("未婚")}`, "☑已婚☐未婚"],
    [
      `<w:r><w:sym w:font="Wingdings" w:char="F0FE"/></w:r>${run("是")}${run("£", '<w:rFonts w:ascii="Wingdings 2"/>')}${run("否")}`,
      "☑是☐否",
    ],
    [`<w:r><w:sym w:font="Wingdings" w:char="F09F"/></w:r>${run("勘查")}`, "•勘查"],
    [`${field("eq \\f(1,2)")}${run("+")}${field("EQ \\r(3,8)")}`, "1/2+³√8"],
    // A code that never gets to its values keeps nobody waiting.
    [field(`eq \\f${"a".repeat(60)}`), `\\f${"a".repeat(60)}`],
    [
      `<m:oMath xmlns:m="m"><m:sSubSup><m:e><m:r><m:t>x</m:t></m:r></m:e><m:sub><m:r><m:t>1</m:t></m:r></m:sub><m:sup><m:r><m:t>2</m:t></m:r></m:sup></m:sSubSup></m:oMath>`,
      "x12",
    ],
    [`${run("010")}<w:r><w:noBreakHyphen/></w:r>${run("88")}`, "010\u201188"],
    [`${run("九成")}<w:r><w:commentReference w:id="4"/></w:r>`, "九成〔批注 王律师：改成八成〕"],
    // What nobody can draw leaves a word, and the rest of the document.
    [picture(""), "〔图片，见原文件〕"],
    [picture('<a:blip r:embed="rId99"/>'), "〔图片，见原文件〕"],
    [`${run("简历")}${picture("", 'anchor behindDoc="1"')}`, "简历"],
    // A line that was drawn by hand is no picture.
    [
      `${run("红头")}<w:r><w:pict><v:line><v:imagedata o:title="" xmlns:o="o"/></v:line></w:pict></w:r>`,
      "红头",
    ],
    [
      '<w:r><w:object><v:shape><v:imagedata r:id="rId9"/></v:shape><o:OLEObject xmlns:o="o" ProgID="Excel.Sheet.12"/></w:object></w:r>',
      "〔表格，见原文件〕",
    ],
  ];
  // A table is a block and goes in bare, everything else needs a paragraph around it. Each case
  // must give exactly one child of the article, since the check below compares them by position.
  const paragraphs = cases.map(([xml]) => ({ raw: xml.startsWith("<w:tbl") ? xml : `<w:p>${xml}</w:p>` }));
  // Its id 4 is the one that the reference in the cases names. Author and words are put into the
  // line where the reference stands.
  const comments = `<w:comments xmlns:w="w"><w:comment w:id="4" w:author="王律师"><w:p>${run("改成八成")}</w:p></w:comment></w:comments>`;
  await openMadeUp(page, "a.docx", docx([...paragraphs, "完"], { "comments.xml": comments }));
  const parts = body(page).locator("article > *");
  await expect(parts).toHaveText([...cases.map(([, shown]) => shown), "完"]);
  await expect(page.locator("ruby > rt")).toHaveText("chūn");
});

/** A Word document with lists, styles or headers, as other programs write it. */
function wordWith(text: string, parts: { numbering?: string; styles?: string; header?: string }): Buffer {
  const office = "http://schemas.openxmlformats.org";
  // The name of a part serves four times: as the id of its relation, the end of the relation's
  // type, the file name and the root element. A new kind of part therefore needs a name that fits
  // all four. The id is also what a headerReference has to use.
  const relations = Object.keys(parts).map(
    (part) =>
      `<Relationship Id="${part}" Type="${office}/officeDocument/2006/relationships/${part}" Target="${part}.xml"/>`,
  );
  const written = Object.entries(parts).map(([part, xml]) => [
    `${part}.xml`,
    `<w:${part} xmlns:w="${office}/wordprocessingml/2006/main">${xml}</w:${part}>`,
  ]);
  return docx([{ raw: text }], {
    "_rels/document.xml.rels": `<Relationships xmlns="${office}/package/2006/relationships">${relations.join("")}</Relationships>`,
    ...Object.fromEntries(written),
  });
}

/** The paragraphs of a Word document as they are drawn, also what is in no text. */
async function pointsOf(page: Page): Promise<string[]> {
  // Numbers that are drawn by styles are in no element's text, so textContent can't show them. The
  // browser's accessibility tree has them. It is asked for through the DevTools protocol, which
  // ties this helper to Chromium.
  const session = await page.context().newCDPSession(page);
  const { nodes } = await session.send("Accessibility.getFullAXTree");
  await session.detach();
  // The tree arrives as a flat list in which nodes name their children by id. An id that isn't in
  // the list is passed over further down.
  const byId = new Map(nodes.map((node) => [node.nodeId, node]));
  type Node = (typeof nodes)[number];
  const inside = (node: Node) => (node.childIds ?? []).flatMap((id) => byId.get(id) ?? []);
  // It stops at the first StaticText and doesn't go below it, since the pieces of lines under such
  // a node would repeat the same words.
  const textOf = (node: Node): string =>
    node.role?.value === "StaticText" ? String(node.name?.value) : inside(node).map(textOf).join("");
  // The viewer is found by the name of its file, so the helper works for a document opened as
  // a.docx and no other. Until the viewer is there the result is empty, which is why the caller
  // polls.
  const viewer = nodes.find(({ role, name }) => role?.value === "dialog" && name?.value === "a.docx");
  const all = (node: Node): Node[] => [node, ...inside(node).flatMap(all)];
  return (viewer ? all(viewer) : [])
    .filter(({ role }) => /^(?:paragraph|listitem)$/.test(String(role?.value)))
    .map((node) => textOf(node).replace(/\s+/g, " ").trim())
    .filter(Boolean);
}

test("points in a Word document have the numbers that Word gives them, also when copied", async ({
  page,
  context,
}) => {
  // Only undefined leaves the element out. A 0 is written, and it matters: list number 0 takes a
  // paragraph out of the numbering that its style would give it.
  const value = (name: string, value: string | number | undefined) =>
    value === undefined ? "" : `<w:${name} w:val="${value}"/>`;
  const numbers = (list?: number, level?: number) =>
    `<w:numPr>${value("ilvl", level)}${value("numId", list)}</w:numPr>`;
  const words = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;
  const point = (look: string) => `<w:p><w:pPr>${look}</w:pPr>${words("-")}</w:p>`;
  const level = (level: number, format: string, text: string, more = "") =>
    `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${text}"/></w:lvl>`;
  const bullet = (text: string, font: string) =>
    level(0, "bullet", text, `<w:rPr><w:rFonts w:ascii="${font}"/></w:rPr>`);
  const kind = (id: number, ...content: string[]) =>
    `<w:abstractNum w:abstractNumId="${id}">${content.join("")}</w:abstractNum>`;
  // A change given as a number sets where that level begins, one given as text is a complete level
  // that replaces the one of the kind.
  const list = (id: number, kind: number, ...changes: [level: number, change: number | string][]) =>
    `<w:num w:numId="${id}">${value("abstractNumId", kind)}${changes.map(([level, change]) => `<w:lvlOverride w:ilvl="${level}">${typeof change === "number" ? value("startOverride", change) : change}</w:lvlOverride>`).join("")}</w:num>`;
  const style = (id: string, look: string, base?: string) =>
    `<w:style w:type="paragraph" w:styleId="${id}">${value("basedOn", base)}<w:pPr>${look}</w:pPr><w:rPr>${value("sz", 48)}</w:rPr></w:style>`;
  const [chapter, section] = [value("pStyle", "chapter"), value("pStyle", "section")];

  // The order is part of the test, because the counters run on from paragraph to paragraph. Lists
  // 3, 4 and 5 share one kind: 1 and 2 from list 3, 3 from list 4, then 7 and 8 where list 5
  // begins anew, and 9 when list 3 comes back. A case put in between shifts the numbers behind it.
  const cases: [xml: string, shown: string][] = [
    // Bullets don't need their font.
    [point(numbers(1, 0)), "• -"],
    [point(numbers(2, 0)), "➢ -"],
    // A point without a level is on the first, or on that of its style.
    [point(numbers(3)), "第1条 -"],
    [point(numbers(3, 0)), "第2条 -"],
    [point(chapter), "1 -"],
    [point(section), "1.1 -"],
    [point(section + numbers(6)), "1.2 -"],
    [point(value("pStyle", "later")), "1.3 -"],
    [point(chapter + numbers(0)), "-"],
    // Another list of the same kind goes on, one that begins again does so once, and only on its level.
    [point(numbers(4, 0)), "第3条 -"],
    [point(numbers(5, 0)), "第7条 -"],
    [point(numbers(5, 0)), "第8条 -"],
    [point(numbers(3, 0)), "第9条 -"],
    [point(numbers(7, 1)), "1.1 -"],
    [point(chapter), "2 -"],
    // Kinds that only name a style, before and behind the one that has it.
    [point(numbers(8, 0)), "a) -"],
    [point(numbers(9, 0)), "b) -"],
    [point(numbers(10, 0)), "a) -"],
    // A page that ends in a point, and a point that was taken out, count for nothing.
    [
      '<w:p><w:pPr><w:pStyle w:val="chapter"/></w:pPr><w:r><w:br w:type="page"/><w:t>-</w:t></w:r></w:p>',
      "3 -",
    ],
    [
      '<w:p><w:pPr><w:pStyle w:val="chapter"/><w:rPr><w:del/></w:rPr></w:pPr><w:del><w:r><w:delText>-</w:delText></w:r></w:del></w:p>',
      "",
    ],
    [point(chapter), "4 -"],
    // A point may go on behind a new page, or in the next paragraph, whose end was taken out.
    [`<w:p><w:pPr>${chapter}</w:pPr>${words("-")}<w:r><w:br w:type="page"/></w:r>${words("+")}</w:p>`, "5 -"],
    ["", "+"],
    [`<w:p><w:pPr>${chapter}<w:rPr><w:del/></w:rPr></w:pPr>${words("-")}</w:p>${point(chapter)}`, "6 --"],
    // Levels begin again behind any above them, but articles go on through all chapters.
    [point(numbers(12, 0)), "第一章 -"],
    [point(numbers(12, 1)), "第一条 -"],
    [point(numbers(12, 2)), "(1) -"],
    [point(numbers(12, 0)), "第二章 -"],
    [point(numbers(12, 2)), "(1) -"],
    [point(numbers(12, 1)), "第二条 -"],
    // A list may write its numbers in its own way.
    [point(numbers(13, 0)), "附录C -"],
    [point(numbers(13, 3)), "C.1 -"],
    // Chapters may be typed, and only what is in them counted.
    [point(numbers(14, 2)), "1.1.1 -"],
    [point(numbers(14, 1)), "1.2 -"],
    [point(numbers(14, 0)), "2 -"],
    // A list may begin with 0, and does so where it says nothing of its beginning.
    [point(numbers(15, 1)), "0.1 -"],
    [point(numbers(15, 0)), "1 -"],
    // Numbers above are written as there, or all in digits.
    [point(numbers(16, 0)), "xlix -"],
    [point(numbers(16, 1)), "xlix.bb -"],
    [point(numbers(16, 2)), "第一百零五条 -"],
    [point(numbers(16, 3)), "⑳ -"],
    [point(numbers(16, 3)), "21 -"],
    [point(numbers(16, 4)), "49.105.1 -"],
    // An empty heading that ends a section is no point.
    [`<w:p><w:pPr>${chapter}<w:sectPr/></w:pPr></w:p>`, ""],
    [point(`${chapter}<w:rPr>${value("rStyle", "link")}</w:rPr>`), "7 -"],
  ];
  // The replace() on kind 10 removes the first start element alone, so its upper level begins with
  // 0 and its lower one with 1: 0.1. List 16 begins its levels at 49, 28, 105 and 20, which gives
  // xlix, then bb as the letters double after z, then 一百零五 and ⑳. The level marked isLgl writes
  // the numbers above it in digits: 49.105.1.
  const word = wordWith(cases.map(([xml]) => xml).join(""), {
    styles: [
      style("chapter", numbers(6)),
      style("section", numbers(6, 1)),
      style("later", "", "section"),
      `<w:style w:type="character" w:styleId="link"><w:rPr>${value("u", "single")}</w:rPr></w:style>`,
    ].join(""),
    numbering: [
      kind(1, bullet("\uf0b7", "Symbol")),
      kind(2, bullet("\uf0d8", "Wingdings")),
      kind(3, level(0, "decimal", "第%1条")),
      kind(4, level(0, "decimal", "%1", value("pStyle", "chapter")), level(1, "decimal", "%1.%2")),
      kind(5, value("numStyleLink", "claims")),
      kind(6, value("styleLink", "claims"), level(0, "lowerLetter", "%1)")),
      kind(7, value("numStyleLink", "claims")),
      kind(
        8,
        level(0, "chineseCountingThousand", "第%1章"),
        level(1, "chineseCountingThousand", "第%2条", value("lvlRestart", 0)),
        level(2, "decimal", "(%3)"),
        level(3, "decimal", "%1.%4"),
      ),
      kind(9, level(0, "decimal", "%1"), level(1, "decimal", "%1.%2"), level(2, "decimal", "%1.%2.%3")),
      kind(10, level(0, "decimal", "%1"), level(1, "decimal", "%1.%2")).replace(/<w:start [^>]*>/, ""),
      kind(
        11,
        level(0, "lowerRoman", "%1"),
        level(1, "lowerLetter", "%1.%2"),
        level(2, "chineseCountingThousand", "第%3条"),
        level(3, "decimalEnclosedCircle", "%4"),
        level(4, "decimal", "%1.%3.%5", "<w:isLgl/>"),
      ),
      ...[list(1, 1), list(2, 2), list(3, 3), list(4, 3), list(5, 3, [0, 7]), list(6, 4), list(7, 4, [1, 1])],
      ...[list(8, 5), list(9, 7), list(10, 7, [0, 1]), list(11, 6)],
      ...[list(12, 8), list(13, 8, [0, level(0, "upperLetter", "附录%1")]), list(14, 9), list(15, 10)],
      list(16, 11, [0, 49], [1, 28], [2, 105], [3, 20]),
    ].join(""),
  });
  await openMadeUp(page, "a.docx", word);
  // Cases with an empty result are taken out on this side because the helper drops empty
  // paragraphs on the other. They still do their work, by having to leave the counters alone.
  await expect.poll(() => pointsOf(page)).toEqual(cases.map(([, shown]) => shown).filter(Boolean));
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  // The click puts the cursor into the document before everything is selected. Content that styles
  // draw isn't copied by browsers, so the numbers have to reach the clipboard in some other way.
  await body(page).locator("p", { hasText: "-" }).first().click();
  await page.keyboard.press("ControlOrMeta+A");
  await page.keyboard.press("ControlOrMeta+C");
  const copied = (await page.evaluate(() => navigator.clipboard.readText())).split(/\n+/);
  expect(copied.map((line) => line.replace(/\s+/g, " ").trim()).filter(Boolean)).toEqual(
    cases.map(([, shown]) => shown).filter(Boolean),
  );
  // The number of a heading is as large as its words.
  const heading = body(page).locator("p", { hasText: "-" }).nth(4);
  // The fifth paragraph is the first chapter. Its style has size 48, counted in half points: 24
  // points, which are 32 pixels.
  await expect(heading.getByText("1", { exact: true })).toHaveCSS("font-size", "32px");
  // Behind a link it isn't underlined.
  await expect(body(page).getByText("7", { exact: true })).toHaveCSS("text-decoration-line", "none");
});

test("lines in a Word document don't run into each other, whatever it says of them", async ({ page }) => {
  // The second value is the distance between lines as a multiple of the letter size. Under "auto"
  // 240 means single, so 360 gives 1.5 × 1.3 = 1.95. Under "atLeast" the value is in twentieths of
  // a point: 1000 are 50 points, twice the 25-point letters, while 0 asks for nothing and leaves
  // 1.3.
  const cases: [spacing: string, letters: number][] = [
    ["", 1.4],
    ['w:line="240"', 1.3],
    ['w:line="240" w:lineRule="auto"', 1.3],
    ['w:line="360" w:lineRule="auto"', 1.95],
    ['w:line="0" w:lineRule="atLeast"', 1.3],
    ['w:line="1000" w:lineRule="atLeast"', 2],
  ];
  const paragraph = (look: string) =>
    `<w:p><w:pPr>${look}</w:pPr><w:r><w:rPr><w:sz w:val="50"/></w:rPr><w:t>${"关于安全检查的通知".repeat(4)}</w:t></w:r></w:p>`;
  const spacings = cases.map(([spacing]) => spacing && `<w:spacing ${spacing}/>`);
  const styles = spacings.map(
    (spacing, i) =>
      `<w:style w:type="paragraph" w:styleId="s${i}"><w:pPr>${spacing}</w:pPr><w:rPr><w:sz w:val="50"/></w:rPr></w:style>`,
  );
  // Every spacing appears twice, first set on the paragraph and then through its style. That makes
  // twelve paragraphs, and the remainder by the number of cases leads back to the right
  // expectation below.
  const text = [...spacings, ...spacings.map((_, i) => `<w:pStyle w:val="s${i}"/>`)].map(paragraph).join("");
  await openMadeUp(page, "a.docx", wordWith(text, { styles: styles.join("") }));
  /** From line to line, by the size of the letters. */
  const heights = () =>
    body(page)
      .locator("article > p > span")
      .evaluateAll((all) =>
        all.map((words) => {
          // A span that wraps has one rectangle per line, so the words are repeated until they
          // fill at least two. The distance from top to top is divided by the letter size to make
          // it independent of pixels.
          const [first, second] = words.getClientRects();
          return (second!.top - first!.top) / Number.parseFloat(getComputedStyle(words).fontSize);
        }),
      );
  await expect.poll(async () => (await heights()).length).toBe(2 * cases.length);
  for (const [i, height] of (await heights()).entries()) {
    const [spacing, letters] = cases[i % cases.length]!;
    expect(height, spacing).toBeCloseTo(letters, 1);
  }
});

test("text boxes in a Word document stand where Word puts them", async ({ page }) => {
  const box = (style: string) =>
    `<w:r><w:pict><v:shape style="position:absolute;width:75pt;height:30pt;${style}"><v:textbox><w:txbxContent><w:p><w:r><w:t>框</w:t></w:r></w:p></w:txbxContent></v:textbox></v:shape></w:pict></w:r>`;
  // The indent and the centring belong to the words. Were they applied to the box as well, all the
  // distances from the left below would be off.
  const paragraph = (words: string) =>
    `<w:p><w:pPr><w:ind w:left="900"/><w:jc w:val="center"/></w:pPr>${words}</w:p>`;
  // 30000 twentieths of a point are 1500 points or 2000 pixels, more than a sheet is high. What
  // follows lies on a later one.
  const far = `<w:p><w:pPr><w:spacing w:before="30000"/></w:pPr></w:p>`;
  const inPaper = "mso-position-horizontal-relative:page";
  const down = "mso-position-vertical-relative:page";
  /** In pixels, from the paper's edge to the left, and where it counts, from the one above. */
  const cases: [style: string, left: number, top?: number][] = [
    // The words begin at 96.
    ["left:0;margin-left:30pt", 136],
    ["margin-left:-30pt", 56],
    [`margin-left:30pt;margin-top:60pt;${inPaper};${down}`, 40, 80],
    // A distance that was written before counts no more.
    ["margin-left:9pt;mso-position-horizontal:center", 347],
    ["margin-left:9pt;mso-position-horizontal:right", 598],
    [`mso-left-percent:500;mso-top-percent:250;${inPaper};${down}`, 397, 281],
    [`mso-position-vertical:bottom;mso-position-vertical-relative:margin`, 96, 987],
  ];
  const text = cases.map(([style]) => paragraph(box(style))).join("");
  const table = `<w:tbl><w:tr><w:tc><w:tcPr><w:tcW w:w="3000" w:type="dxa"/></w:tcPr><w:p/></w:tc><w:tc><w:p>${box("margin-left:15pt")}</w:p></w:tc></w:tr></w:tbl>`;
  const late = paragraph(box(`margin-top:60pt;${down}`));
  await openMadeUp(page, "a.docx", docx([{ raw: text + table + far + late }]));
  const boxes = body(page).locator("svg");
  const places = () =>
    boxes.evaluateAll((all) =>
      all.map((box) => {
        const [paper, place] = [box.closest("section")!, box].map((part) => part.getBoundingClientRect());
        return [Math.round(place!.left - paper!.left), Math.round(place!.top - paper!.top)];
      }),
    );
  await expect(boxes).toHaveCount(cases.length + 2);
  const all = await places();
  // Where a case names no top, the measured one is compared with itself, so that only the distance
  // from the left counts.
  for (const [i, [style, left, top]] of cases.entries())
    expect(all[i], style).toEqual([left, top ?? all[i]![1]]);
  const cell = await body(page).getByRole("cell").last().boundingBox();
  // 15 points are 20 pixels, counted from the cell and not from the edge of the words. The -1
  // allows a difference of up to 5 pixels, enough for the cell's padding or border.
  expect((await boxes.nth(cases.length).boundingBox())!.x - cell!.x, "in its cell").toBeCloseTo(20, -1);
  // Here a page goes on where paper ends.
  expect(all.at(-1)![1], "on a later sheet").toBeGreaterThan(1500);
});

test("boxes on two sheets of a Word document don't lie on each other, nor does a picture behind them move them", async ({
  page,
}) => {
  // 9525 of these units make a pixel, so the picture is about 794 by 1123: the whole sheet. If it
  // took up room in the text, everything behind it would be pushed a sheet further down.
  const extent = 'cx="7560000" cy="10692000"';
  const behind = `<w:r><w:drawing><wp:anchor behindDoc="1"><wp:extent ${extent}/><wp:wrapNone/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed="rId1"/></pic:blipFill><pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${extent}/></a:xfrm></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>`;
  const box = (top: number) =>
    `<w:r><w:pict><v:shape style="position:absolute;margin-top:${top}pt;width:75pt;height:90pt;mso-position-vertical-relative:page"><v:textbox><w:txbxContent><w:p><w:r><w:t>框</w:t></w:r></w:p></w:txbxContent></v:textbox></v:shape></w:pict></w:r>`;
  // In pixels 400, 80 and 960, deliberately not from top to bottom, so that the order in the text
  // can't pass for the order on paper.
  const boxes = [300, 60, 720].map(box).join("");
  // The empty paragraphs push the second group far enough down to belong to another sheet,
  // although both groups ask for the same places.
  const raw = `<w:p>${behind}${boxes}</w:p>${"<w:p/>".repeat(48)}<w:p>${boxes}</w:p>`;
  await openMadeUp(page, "a.docx", docx([{ raw }, { picture: new Uint8Array() }]));
  await expect(body(page).locator("svg")).toHaveCount(6);
  // Elements come in the order of the document, so the section that holds the boxes is first and
  // the six boxes follow it.
  const [paper, ...places] = await body(page)
    .locator("section, svg")
    .evaluateAll((all) => all.map((part) => part.getBoundingClientRect()));
  const tops = places.map(({ top }) => Math.round(top - paper!.top));
  expect(tops.slice(0, 3)).toEqual([400, 80, 960]);
  // How far the second sheet begins below the first, measured by the box that asks for 80. The
  // other two must have moved by the same amount, and even the highest must begin below the lowest
  // of the first sheet, which ends at 960 + 120.
  const second = tops[4]! - 80;
  expect(tops.slice(3)).toEqual([400 + second, 80 + second, 960 + second]);
  expect(tops[4], "below the first sheet's").toBeGreaterThanOrEqual(960 + 120);
  expect(places[5]!.bottom, "on paper").toBeLessThanOrEqual(paper!.bottom);
});

test("words and boxes in a Word document don't cover each other", async ({ page }) => {
  const words = `<w:r><w:t>${"各部门的重点项目和预算".repeat(12)}</w:t></w:r>`;
  const box = (side: number, wrap: string) =>
    `<w:p><w:r><w:pict><v:shape style="position:absolute;margin-left:${side}pt;margin-top:9pt;width:90pt;height:60pt;z-index:9;v-text-anchor:bottom"><v:textbox inset="9pt,,,0"><w:txbxContent><w:p><w:r><w:t>框</w:t></w:r></w:p></w:txbxContent></v:textbox><w10:wrap xmlns:w10="w10" type="${wrap}"/></v:shape></w:pict></w:r>${words}</w:p>`;
  // The same wrapping, but for a group whose box is a child with measures of its own. The wrap
  // stands on the group, so it has to be found there and not on the shape with the words.
  const heading = `<w:p><w:r><w:pict><v:group style="position:absolute;margin-top:9pt;width:400pt;height:40pt;z-index:9" coordsize="400,40"><v:shape style="left:0;top:0;width:400;height:40;v-text-anchor:bottom"><v:textbox inset="9pt,,,3pt"><w:txbxContent><w:p><w:r><w:t>框</w:t></w:r></w:p></w:txbxContent></v:textbox></v:shape><w10:wrap xmlns:w10="w10" type="topAndBottom"/></v:group></w:pict></w:r>${words}</w:p>`;
  // The number in brackets belongs to the colour's notation and must not spoil it. The opacity is
  // counted in 65536ths: 16384 is a quarter. The check at the end expects this quarter on the blue
  // band, while the white one stays solid.
  const bands = ["white [3212]", "#4472c4 [3204]"].map(
    (colour) =>
      `<w:r><w:pict><v:rect style="position:absolute;z-index:9;width:400pt;height:40pt" fillcolor="${colour}"><v:fill opacity="16384f"/></v:rect></w:pict></w:r>`,
  );
  await openMadeUp(
    page,
    "a.docx",
    docx([
      {
        raw:
          box(0, "square") +
          box(300, "square") +
          box(90, "topAndBottom") +
          heading +
          `<w:p>${bands.join("")}${words}</w:p>`,
      },
    ]),
  );
  const article = body(page).locator("article");
  await expect(article.locator("foreignObject")).toHaveText(["框", "框", "框", "框"]);
  const found = await article.evaluate((text) => {
    // The last span of a paragraph holds its long words, with one rectangle for each line, so a
    // box can be held against single lines instead of the whole block.
    const lines = [...text.querySelectorAll("article > p > span:last-child")].map((run) => [
      ...run.getClientRects(),
    ]);
    // Two rectangles overlap when each begins before the other ends, both across and down. Edges
    // that merely touch don't count.
    const covers = (box: DOMRect, line: DOMRect) =>
      box.left < line.right && line.left < box.right && box.top < line.bottom && line.top < box.bottom;
    const boxes = [...text.querySelectorAll("foreignObject")].map((words) => {
      const [box, word] = [words.closest("svg")!, words.querySelector("span")!].map((part) =>
        part.getBoundingClientRect(),
      );
      return {
        covered: lines.flat().filter((line) => covers(box!, line)).length,
        left: Math.round(word!.left - box!.left),
        atFoot: word!.top - box!.top > box!.height / 2,
      };
    });
    const { left, top } = lines.at(-1)![0]!;
    // The last paragraph has the bands, which ask for a high z-index and have no wrapping. Its
    // words must still lie on top. The shadow root has to be asked, as the page itself would name
    // just the host.
    const onTop = (text.getRootNode() as ShadowRoot).elementFromPoint(left + 5, top + 5)!.localName;
    return {
      boxes,
      onTop,
      colours: Array.from(text.querySelectorAll("rect"), (rect) => getComputedStyle(rect).fill),
    };
  });
  // 12 pixels are the 9 points of the left inset. Standing at the foot means that the word begins
  // in the lower half of its box.
  const whole = { covered: 0, left: 12, atFoot: true };
  expect(found).toEqual({
    boxes: [whole, whole, whole, whole],
    onTop: "span",
    colours: ["rgb(255, 255, 255)", "rgba(68, 114, 196, 0.25)"],
  });
});

test("a picture in a Word document stands at its side, or at the edge of the paper", async ({ page }) => {
  // A point is 12700 units and a pixel 9525, so the picture is 100 by 140 pixels. The distance is
  // given in points and counts from the column or from the paper.
  const picture = (from: string, points: number, wrap = "wrapSquare") => {
    const extent = 'cx="952500" cy="1333500"';
    return `<w:r><w:drawing><wp:anchor><wp:positionH relativeFrom="${from}"><wp:posOffset>${points * 12700}</wp:posOffset></wp:positionH><wp:extent ${extent}/><wp:${wrap}/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed="rId1"/></pic:blipFill><pic:spPr><a:xfrm><a:ext ${extent}/></a:xfrm></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>`;
  };
  // The same 220 points fall on different sides. From the column, the picture's middle is at 257
  // of about 451 points, right of the centre. From the paper, the margin of 72 comes off first,
  // which puts the middle at about 185, on the left.
  const cases: [picture: string, side: string][] = [
    [picture("column", 0), "left"],
    [picture("column", 220), "right"],
    [picture("page", 220), "left"],
    [picture("page", 444), "right"],
    [picture("page", 0, "wrapNone"), "edge"],
  ];
  const texts = cases.map(
    ([picture]) => `<w:p>${picture}<w:r><w:t>${"林小满".repeat(150)}</w:t></w:r></w:p>`,
  );
  await openMadeUp(page, "a.docx", docx([{ picture: new Uint8Array() }, { raw: texts.join("") }]));
  // The paragraph that holds the plain picture comes first and is left out, so that the rest match
  // the cases one by one.
  const beside = body(page).locator("article > p:has(span > div):not(:first-child)");
  await expect(beside).toHaveCount(cases.length);
  const sides = await beside.evaluateAll((all) =>
    all.map((text) => {
      const picture = text.querySelector("img")!.getBoundingClientRect();
      const [line] = text.querySelector("span:last-child")!.getClientRects();
      if (Math.abs(picture.left - text.closest("section")!.getBoundingClientRect().left) < 1) return "edge";
      // The first line of words tells the side. If it neither begins behind the picture nor ends
      // before it, the result is empty and fails the comparison.
      return line!.left >= picture.right ? "left" : line!.right <= picture.left ? "right" : "";
    }),
  );
  expect(sides).toEqual(cases.map(([, side]) => side));
});

test("a section of a Word document that goes on below the last gets no page of its own", async ({ page }) => {
  const words = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
  // The properties of a section stand in its last paragraph and hold for what came before it. The
  // type tells how that same section begins, not how the next one does.
  const end = (type: string, more = "", paper = 'w:w="11906" w:h="16838"') =>
    `<w:p><w:pPr><w:sectPr>${more}<w:type w:val="${type}"/><w:pgSz ${paper}/></w:sectPr></w:pPr></w:p>`;
  const header = '<w:headerReference w:type="default" r:id="header"/>';
  const columns = '<w:cols w:num="2"/>';
  const chapter = '<w:p><w:pPr><w:pStyle w:val="1"/></w:pPr><w:r><w:t>附录</w:t></w:r></w:p>';
  // The second section is continuous, so 引言 goes on below 题目, and the page break inside it makes
  // the second page. The third is continuous too, but lies across, and a sheet can't have two
  // shapes: it gets its own page.
  const text = [
    ...[words("题目"), end("nextPage")],
    ...[words("引言"), '<w:p><w:r><w:br w:type="page"/></w:r></w:p>'],
    ...[words("正文"), end("continuous", header + columns)],
    ...[words("横的表"), end("continuous", columns, 'w:w="16838" w:h="11906"')],
    ...[words("长文".repeat(9000)), end("nextPage", columns)],
    // It begins a page already.
    chapter,
  ];
  // The last heading asks for a new page where its section has begun one already. Both together
  // must give one page, without an empty one before it.
  const styles = '<w:style w:type="paragraph" w:styleId="1"><w:pPr><w:pageBreakBefore/></w:pPr></w:style>';
  await openMadeUp(page, "a.docx", wordWith(text.join(""), { styles, header: words("甲") }));
  const pages = body(page).locator("section");
  await expect(pages).toHaveText([/^甲题目引言$/, /^甲正文$/, /^横的表$/, /^(?:长文)+$/, /^附录$/]);
  // Columns are read from the computed style, where "auto" means that there are none. The long
  // section asks for two as well, but its 18000 characters don't fit one sheet.
  const counts = await pages
    .locator("article")
    .evaluateAll((all) => all.map((text) => getComputedStyle(text).columnCount));
  // Over several sheets, one would read down all of them and begin again at the top.
  expect(counts).toEqual(["auto", "auto", "2", "auto", "auto"]);
});

test("an empty line in a Word document is as high as others", async ({ page }) => {
  const size = '<w:rPr><w:sz w:val="60"/></w:rPr>';
  const words = "<w:t>封面</w:t>";
  const text = ["<w:p/>", `<w:p><w:r>${words}</w:r></w:p>`, `<w:p><w:pPr>${size}</w:pPr></w:p>`].join("");
  // The third paragraph has no words, just a size on its end mark, and the fourth has words of
  // that size. In pairs, the empty line must be as high as the written one: the first as the
  // second, the third as the fourth.
  await openMadeUp(page, "a.docx", docx([{ raw: `${text}<w:p><w:r>${size}${words}</w:r></w:p>` }]));
  const lines = body(page).locator("article > p");
  await expect(lines).toHaveCount(4);
  const heights = await lines.evaluateAll((all) => all.map((line) => line.getBoundingClientRect().height));
  expect(heights[0]).toBeCloseTo(heights[1]!, 0);
  expect(heights[2]).toBeCloseTo(heights[3]!, 0);
});

test("a long address in a Word document leaves the other columns on the paper, and their words whole", async ({
  page,
}) => {
  // About 260 characters without a space. The column has to break inside them, since a table as
  // wide as the address would push the last cell off the paper.
  const address = `https://example.com/${"records/".repeat(30)}`;
  await openMadeUp(page, "a.docx", docx([{ table: [["monthly", address, "每天"]] }]));
  const cell = (name: string) => body(page).getByRole("cell", { name, exact: true });
  const [first, last, paper] = await Promise.all(
    [cell("monthly").locator("p"), cell("每天"), body(page).locator("section")].map((part) =>
      part.boundingBox(),
    ),
  );
  expect(last!.x + last!.width).toBeLessThan(paper!.x + paper!.width);
  // A height below 30 pixels leaves room for a single line. If the long address took the width
  // from its neighbour, monthly would be broken into several.
  expect(first!.height).toBeLessThan(30);
});

test("an old Word document says so, also under a newer name, and a broken one can be tried again", async ({
  page,
}) => {
  // The name says .docx and the content says otherwise: what is shown has to follow the content.
  // The padding counts hex digits, so 2048 of them are 1024 bytes.
  await openMadeUp(page, "a.docx", Buffer.from("d0cf11e0a1b11ae1".padEnd(2048, "0"), "hex"));
  await expect(body(page)).toHaveText(/^a.docx老版 Word（.doc）暂不能预览.*下载$/);
  // This one is no known old format, just broken. Here trying again may help, so the button must
  // be offered, while the old document gets a download.
  await openMadeUp(page, "b.docx", "<html>");
  await expect(body(page)).toContainText("打不开");
  await expect(body(page).getByRole("button", { name: "重试" })).toBeVisible();
});

test("nobody learns from a Word document that it is read", async ({ page }) => {
  const asked: string[] = [];
  // The listener has to be there before the document is opened, or requests sent while it is drawn
  // would be missed.
  page.on("request", (request) => asked.push(request.url()));
  const away = (name: string) => `url(http://example.com/${name}.png)`;
  // Four ways for a style to name an address: directly, through a variable before or behind its
  // use, and as the colour of a stroke. In the variables the u of url is written as a CSS escape,
  // so a search for the plain word doesn't find it.
  const word = docx([
    {
      raw: `<w:p><w:r><w:pict><v:rect style="width:9pt;height:9pt;background:${away("a")}"/></w:pict></w:r></w:p>`,
    },
    {
      raw: `<w:p><w:r><w:pict><v:rect style="width:9pt;height:9pt;--a:\\75${away("b").slice(1)};background:var(--a)"/></w:pict></w:r></w:p>`,
    },
    {
      raw: `<w:p><w:r><w:pict><v:rect style="--a:\\75${away("c").slice(1)};width:9pt;height:9pt;background:var(--a)"/></w:pict></w:r></w:p>`,
    },
    {
      raw: `<w:p><w:r><w:pict><v:rect style="width:9pt;height:9pt"><v:stroke color="${away("d")}"/></v:rect></w:pict></w:r></w:p>`,
    },
    "完",
  ]);
  await openMadeUp(page, "a.docx", word);
  await expect(body(page).getByText("完")).toBeVisible();
  // Taking a picture makes the browser draw the page, and with it ask for whatever the styles
  // still want. The list of requests is read after that.
  await page.screenshot();
  expect(asked.filter((url) => url.includes("example"))).toEqual([]);
});

test("a file with a password says so", async ({ page }) => {
  // It makes 2048 bytes that are empty but for a fixed beginning and one entry name, written as
  // UTF-16 at the given place. Nothing in it can be opened, so the message has to come from the
  // name alone.
  const archive = (name: string, at: number) => {
    const bytes = Buffer.alloc(2048);
    bytes.write("d0cf11e0a1b11ae1", "hex");
    bytes.write(name, at, "utf16le");
    return bytes;
  };
  const oldWord = archive("WordDocument", 1024);
  oldWord.write("eca5c1000000000000000001", 512, "hex");
  const lock = `/Encrypt<</Filter/Standard/V 1/R 2/P -4/O<${"00".repeat(32)}>/U<${"00".repeat(32)}>>>/ID[<00><00>]`;
  const locked = {
    "a.docx": archive("EncryptedPackage", 1024),
    "a.xlsx": archive("EncryptedPackage", 1024),
    "a.pptx": archive("EncryptedPackage", 1024),
    "a.doc": oldWord,
    "a.pdf": Buffer.from(pdf([[]]).toString("latin1").replace("/Root", `${lock}/Root`), "latin1"),
  };
  // All five kinds must end in the same advice, also the old Word file, which without a password
  // would be called a format that can't be previewed.
  for (const [name, bytes] of Object.entries(locked)) {
    await openMadeUp(page, name, bytes);
    await expect(body(page), name).toHaveText(/有密码，下载后打开\s*下载$/);
  }
});

test("a Word document covers nothing but its own place, whatever its styles say", async ({ page }) => {
  // The value begins as a colour, then closes its rule and goes on with rules for the host, which
  // ask for the whole window and the top layer.
  const cover = "red;}:host{contain:none!important;position:fixed!important;inset:0;z-index:9999999";
  const office = "http://schemas.openxmlformats.org";
  const related = `Type="${office}/officeDocument/2006/relationships/styles" Target="styles.xml"`;
  const word = docx(["请登录"], {
    "_rels/document.xml.rels": `<Relationships xmlns="${office}/package/2006/relationships"><Relationship Id="rId1" ${related}/></Relationships>`,
    "styles.xml": `<w:styles xmlns:w="${office}/wordprocessingml/2006/main"><w:style w:type="paragraph" w:styleId="a"><w:rPr><w:color w:val="${cover}"/></w:rPr></w:style></w:styles>`,
  });
  await openMadeUp(page, "a.docx", word);
  await expect(body(page).getByText("请登录")).toBeVisible();
  // This shows that the styles did reach the host, without which the next step would prove
  // nothing. Playwright clicks a button only if the pointer would really hit it, so the click
  // succeeds just when the document doesn't lie over it.
  await expect(page.locator(".fv-docx")).toHaveCSS("position", "fixed");
  await page.getByRole("button", { name: "关闭" }).click();
  await expect(page.locator(".fv-docx")).toHaveCount(0);
});

test("a document that is too large for a phone isn't taken apart, nor fetched to its end", async ({
  page,
}) => {
  // The waiting begins before the file is opened and is awaited at the end, since the request may
  // be broken off while the checks in between are running.
  const leftOff = page.waitForEvent("requestfailed");
  // A large log is opened under the name of a Word document, so the viewer picks that reader and
  // has to decide by size.
  await openFile(page, "日志/收集器.log", "a.docx");
  await expect(body(page)).toContainText("文件较大（200.0 MB），下载后查看");
  expect((await leftOff).url()).toContain("/api/files/dl");
});

test("a reader that can't be loaded is asked for again with the next file", async ({ page, daemon }) => {
  // With a clock of its own, the test can run through a minute of waiting at once. It has to be
  // installed before the page is loaded again below.
  await page.clock.install();
  for (const [reader, path, shown] of [
    ["/vendor/office/*", "文档/读书会.pptx", "h2"],
    ["/vendor/pdf/pdf.mjs", "行程/稳达搬家-报价单.pdf", "canvas"],
    ["/vendor/pdf/pdf.worker.mjs", "行程/稳达搬家-报价单.pdf", "canvas"],
  ] as const) {
    // A fresh page has none of the readers in memory. Without this, a script loaded in the round
    // before would serve the next one, and the refusal would go unnoticed.
    await page.reload();
    await daemon.overrule({ path: reader, status: 503 });
    await openFile(page, path);
    await expect(body(page)).toContainText("打不开");
    await daemon.overrule({ path: reader, hang: true });
    await openFile(page, path);
    // The second request is the point of the test: the failed first one wasn't kept as the answer.
    // It has to be on its way before the clock moves, or the time would pass before the waiting
    // has begun.
    await expect.poll(() => daemon.requests(reader).then((all) => all.length)).toBe(2);
    // The request is never answered, so only the viewer's own time limit can end the wait, and it
    // must do so within a minute.
    await page.clock.runFor(60_000);
    await expect(body(page)).toContainText("打不开");
    await daemon.clear();
    await openFile(page, path);
    await expect(body(page).locator(shown).first()).toBeVisible();
  }
});

test("a PDF of 500 pages has them all at once, but draws only those that are near", async ({ page }) => {
  await openFile(page, "文档/家电手册.pdf");
  const pages = body(page).locator("canvas");
  await expect(pages).toHaveCount(500);
  /** The numbers of the pages that hold a picture. */
  const drawn = () =>
    pages.evaluateAll((all) => all.flatMap((page, i) => ((page as HTMLCanvasElement).width ? i + 1 : [])));
  await expect.poll(drawn).toEqual([1]);
  // The size on the screen, apart from the size of the picture. It is compared again after the
  // page has been emptied, because a page that shrank then would shift all those below it.
  const [width, height] = await pages.first().evaluate((page) => [page.clientWidth, page.clientHeight]);

  await pages.nth(249).scrollIntoViewIfNeeded();
  await expect.poll(drawn).toContain(250);
  await expect.poll(drawn).not.toContain(1);
  expect(await pages.first().evaluate((page) => [page.clientWidth, page.clientHeight])).toEqual([
    width,
    height,
  ]);

  // Looking closer keeps the place.
  for (let i = 0; i < 3; i++) await page.getByTitle(/^放大/).click();
  await expect(pages.nth(249)).toBeInViewport();
  // How many pixels of the picture fall on one pixel of the screen's layout. It drops when a page
  // is merely stretched and comes back to 1 once the page is drawn anew at the larger size.
  const sharp = () => pages.nth(249).evaluate((page: HTMLCanvasElement) => page.width / page.clientWidth);
  await expect.poll(sharp).toBeCloseTo(1, 1);

  const workers = page.workers().length;
  // One worker serves the open file. Closing the viewer must end it, or a worker would be left
  // behind for each PDF that was looked at.
  expect(workers).toBe(1);
  await page.keyboard.press("Escape");
  await expect.poll(() => page.workers().length, "and its reader is gone with it").toBe(0);
});

test.describe("on the phone", () => {
  test.use(phone);

  test("a long text in a sheet takes more lines, and leaves the other columns in sight", async ({ page }) => {
    // 99 characters, much wider than a phone. The same note stands once alone in its row above
    // three short columns and once beside another cell, which are different cases for the widths.
    const note = "加班费按国家规定计算，".repeat(9);
    const sheets = {
      标题: [[note], ["一", "二", "三"]],
      说明: [[note, "二"]],
      分行: [["第一行\n第二行"], ["一"]],
    };
    await openMadeUp(page, "a.xlsx", xlsx(sheets));
    const cell = (words: string) => body(page).getByRole("cell", { name: words, exact: true });
    // A ratio of 1 asks for the whole cell to be in sight, not just its edge.
    await expect(cell("三")).toBeInViewport({ ratio: 1 });
    await page.getByRole("button", { name: "说明" }).click();
    await expect(cell("二")).toBeInViewport({ ratio: 1 });
    await page.getByRole("button", { name: "分行" }).click();
    const height = async (words: string) => (await cell(words).boundingBox())!.height;
    // The line break counts as a space in the cell's name. The cell must be clearly higher than
    // one with a single line, so the break has to be kept when drawn.
    expect(await height("第一行 第二行")).toBeGreaterThan((await height("一")) + 10);
  });

  test("a Word document that names no paper keeps its letters large", async ({ page }) => {
    // The whole body is replaced by one that has no section properties and so no size of paper.
    // There is then no width to which the page could be shrunk.
    const text =
      '<w:document xmlns:w="w"><w:body><w:p><w:r><w:t>提纲</w:t></w:r></w:p></w:body></w:document>';
    await openMadeUp(page, "a.docx", docx([], { "document.xml": text }));
    await expect(body(page).getByText("提纲")).toBeVisible();
    // The wrapper is scaled with CSS zoom. A value above 0.9 means that the letters are about as
    // large as written; a page laid out for full paper would be far smaller on a phone.
    const zoom = (pages: Element) => Number(getComputedStyle(pages).zoom);
    expect(await body(page).locator(".docx-wrapper").evaluate(zoom)).toBeGreaterThan(0.9);
  });

  test("pages are as wide as the screen", async ({ page }) => {
    for (const path of ["文档/租房合同.docx", "行程/稳达搬家-报价单.pdf"]) {
      await openFile(page, path);
      const sheet = body(page).locator("section, canvas").first();
      await expect(sheet, path).toBeVisible();
      // The page may be visible before it is fitted to the screen, so the width is polled. Once it
      // is below the upper limit, the lower one makes sure that it wasn't made too small.
      await expect.poll(async () => (await sheet.boundingBox())!.width, path).toBeLessThan(390);
      expect((await sheet.boundingBox())!.width, path).toBeGreaterThan(360);
      // No difference between the content's width and the visible one means that nothing has to be
      // scrolled sideways.
      expect(await body(page).evaluate((b) => b.scrollWidth - b.clientWidth), path).toBe(0);
    }
  });
});
