// The sections of a Word document. The reader begins a page with each of them, also with one that goes on below the last.

import { attribute, children } from "../office/parts";

const paperOf = (section: Element): string => {
  const [paper] = children(section, "pgSz");
  return `${attribute(paper, "w")} ${attribute(paper, "h")}`;
};

/** What is said of a section stands at its end. For those that go on below it on the same paper, the first speaks, without
 *  its columns. */
export function joinSections(text: Document): void {
  const [first, ...others] = text.querySelectorAll("body > p > pPr > sectPr, body > sectPr");
  let page = first!;
  for (const section of others) {
    const goesOn = attribute(children(section, "type")[0]) === "continuous";
    if (goesOn && paperOf(section) === paperOf(page)) {
      children(page, "cols")[0]?.remove();
      for (const header of section.querySelectorAll("headerReference, footerReference"))
        if (!page.querySelector(`${header.localName}[*|type="${attribute(header, "type")}"]`))
          page.append(header);
      section.replaceWith(page);
    } else page = section;
  }
}
