/*
 * Builds the content of a question to the model: the prompt first, then for each picture its id as
 * text and its bytes as base64, in the order given.
 */
import { readFile } from 'node:fs/promises';
import { basename, extname } from 'node:path';

/** Pictures that a model can look at, by their ending. */
export const imageTypes: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
};

export type ModelBlock =
  | { type: 'text'; text: string }
  | { type: 'image'; source: { type: 'base64'; media_type: string; data: string } };

/** Between the last "_" and the ending. */
export const imageIdOf = (path: string): string => /([^_]*)\.[^.]*$/.exec(basename(path))?.[1] ?? '';

export async function modelBlocks(prompt: string, images: readonly string[]): Promise<ModelBlock[]> {
  const shown = await Promise.all(
    images.map(async (path): Promise<ModelBlock[]> => {
      const type = imageTypes[extname(path).slice(1).toLowerCase()];
      // An ending outside imageTypes leaves out the label too, so no id stands without its
      // picture.
      if (!type) return [];
      const data = (await readFile(path)).toString('base64');
      // 7_9f3a1c20.png is labelled 9f3a1c20, the form in which a claim can cite it.
      return [
        { type: 'text', text: `[image ${imageIdOf(path)}]` },
        { type: 'image', source: { type: 'base64', media_type: type, data } },
      ];
    }),
  );
  return [{ type: 'text', text: prompt }, ...shown.flat()];
}
