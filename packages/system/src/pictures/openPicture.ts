import type { Sharp, SharpInput, SharpOptions } from 'sharp';

/**
 * The library takes 20 MB, which nobody pays who works on no picture: programs load it here, workers by themselves.
 * Options alone make a new picture.
 */
export async function openPicture(input: SharpInput | SharpOptions, options?: SharpOptions): Promise<Sharp> {
  const { default: sharp } = await import('sharp');
  sharp.cache(false); // of decoded pictures: none is opened twice
  return sharp(input as SharpInput, options);
}
