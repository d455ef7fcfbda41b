/** What is not taken of folders that were handed over. */
export interface LeftOut {
  /** Not every folder was looked through. */
  truncated: boolean;
  skipped: { links: number; notMedia: number; overCap: number };
}

/** A person's folder of footage has fewer; a disk has more. */
export const MOST_FOLDER_FILES = 500;
export const MOST_FOLDER_ENTRIES = 20_000;

/** What an import leaves out of the folders, in a sentence; nothing when it takes all. */
export function leftOutNote({ truncated, skipped: { links, notMedia, overCap } }: LeftOut): string | undefined {
  if (truncated) return 'That folder is too big to scan fully, so some media may be missing.';
  const count = (number: number, one: string) => (number ? [`${number} ${one}${number === 1 ? '' : 's'}`] : []);
  const parts = [
    ...count(links, 'link'),
    ...count(notMedia, 'non-media file'),
    ...(overCap ? [`${overCap} over the file limit`] : []),
  ];
  return parts.length ? `Skipped ${parts.join(', ')}.` : undefined;
}
