import type { Inspiration, NewInspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import { z } from 'zod';

/** As the list on the disk has it. */
export interface InspirationRecord extends Inspiration {
  /** Of the picture that is kept; missing where none is. */
  posterType?: string;
  /** Tells the file of an upload, or the picture of a frame, from others. */
  content?: string;
}

/** It names files, and stands in addresses. */
export const inspirationId = z.uuid();

/** What is kept of it, in the folder of the list. */
export const posterFile = (folder: Folder, id: string) => join(folder, `${id}.poster`);
export const clipFile = (folder: Folder, id: string) => join(folder, `${id}.mp4`);
/** Where pages find that. */
export const addressOf = (id: string, what: 'clip' | 'poster') => `/inspirations/${id}/${what}`;
export const isKept = (clip: string | undefined) => clip?.startsWith('/inspirations/') === true;

const text = z.string();
const absent = <Schema extends z.ZodType>(schema: Schema) => schema.exactOptional();

export const inspirationSource = z.enum(['moment', 'link', 'frame', 'template', 'upload']);
const moment = z.looseObject({ id: text.min(1) }) as unknown as z.ZodType<Moment>;
const template = z.object({
  name: text.min(1),
  title: text,
  section: absent(text),
  video: absent(text),
  poster: absent(text),
});
/** Words that a page may send, without blanks around them and each once. */
export const folderNames = z
  .array(text)
  .transform((names) => [...new Set(names.map(folderName).filter((name) => name !== ''))]);

export function folderName(name: string): string {
  return name.replaceAll(/\s+/g, ' ').trim().slice(0, 100);
}

export const inspirationRecord: z.ZodType<InspirationRecord> = z.object({
  id: inspirationId,
  source: inspirationSource,
  title: text.catch(''),
  poster: text.catch(''),
  shape: absent(z.number().positive()),
  clip: absent(text),
  savedAt: z.number().catch(0),
  folders: folderNames.catch([]),
  url: absent(text),
  moment: absent(moment),
  template: absent(template),
  posterType: absent(text),
  content: absent(text),
});

export const newInspiration: z.ZodType<NewInspiration> = z.object({
  source: inspirationSource,
  title: absent(text),
  poster: absent(text),
  clip: absent(text),
  folders: absent(folderNames),
  url: absent(text),
  moment: absent(moment),
  template: absent(template),
  file: absent(text),
});

export function publicInspiration({
  content: _content,
  posterType: _type,
  ...inspiration
}: InspirationRecord): Inspiration {
  return inspiration;
}

/** Says what an address leads to, not how somebody came there. */
const passing = /^(?:utm_.+|fbclid|gclid|igsh|igshid|si|feature|ref|ref_src)$/;

/** Two links with the same answer lead to the same page. */
function linkKey(link: string): string {
  const address = new URL(link);
  for (const name of [...address.searchParams.keys()]) if (passing.test(name)) address.searchParams.delete(name);
  address.searchParams.sort();
  const host = address.hostname.replace(/^(?:www|m)\./, '');
  return `${host}${address.port && `:${address.port}`}${address.pathname.replace(/\/+$/, '')}${address.search}`;
}

/** Two inspirations with the same answer are the same thing; nothing: it is like no other. */
export function inspirationKey(one: Pick<InspirationRecord, 'source' | 'moment' | 'template' | 'url' | 'content'>) {
  const { content, source } = one;
  const what = {
    moment: one.moment?.id,
    template: one.template?.name,
    link: one.url && linkKey(one.url),
    frame: content,
    upload: content,
  }[source];
  return what === undefined ? undefined : `${source}:${what}`;
}
