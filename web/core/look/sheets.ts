// A folder that loads later brings its own look:
//
//   import sheet from "./wiki.css" with { type: "text" };
//   addSheet("wiki", sheet);

/** Adds a folder's style sheet to the page, once. */
export function addSheet(folder: string, sheet: string, id = `${folder}-sheet`): void {
  if (document.getElementById(id)) return;
  const style = document.createElement("style");
  style.id = id;
  style.textContent = sheet;
  document.head.append(style);
}
