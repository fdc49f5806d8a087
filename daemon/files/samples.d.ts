// Files that the build puts into the daemon's program as they are.

declare module "*.jpg" {
  const bytes: Uint8Array;
  export default bytes;
}
declare module "*.mp4" {
  const bytes: Uint8Array;
  export default bytes;
}
declare module "*.webm" {
  const bytes: Uint8Array;
  export default bytes;
}
