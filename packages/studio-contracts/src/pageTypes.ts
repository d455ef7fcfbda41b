/** Page objects that records mention. Main process code sees them as closed boxes; pages get the browser's own types. */
declare global {
  interface Element {}
  interface File {}
  interface ImageBitmap {}
}

export {};
