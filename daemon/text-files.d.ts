// Files that the stand-in takes in as text: `import page from "./page.html" with { type: "text" }`.

declare module "*.html" {
  const text: string;
  export default text;
}

declare module "*.js" {
  const text: string;
  export default text;
}
