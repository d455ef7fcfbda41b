const held: ImageBitmap[] = [];

/**
 * Each element with a filter is drawn through a layer of its own. The browser gives freed layers back to the system as
 * soon as they make up an eighth of its memory, and touching fresh memory in every frame costs more than the drawing.
 * An empty picture counts as memory and takes none, since nothing ever touches it: beside it the layers are kept.
 * Only Linux lends such memory for nothing.
 */
export function keepFreedMemory(): void {
  if (!navigator.userAgent.includes('Linux')) return;
  createImageBitmap(new ImageData(1, 1), 2, 2, 16_384, 8192).then(
    (empty) => held.push(empty),
    () => {}, // then it is slower, and as right
  );
}
