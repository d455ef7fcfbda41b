declare module 'wawoff2' {
  /** TrueType or OpenType to WOFF2. Runs on the thread that calls it. */
  export function compress(font: Uint8Array): Promise<Uint8Array>;
}
