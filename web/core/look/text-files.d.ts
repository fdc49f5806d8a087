// Style sheets that a script takes in as text: `import sheet from "./sheet.css" with { type: "text" }`.

declare module "*.css" {
  const text: string;
  export default text;
}
