import type { ChangelogEntry } from '@vantora/studio-contracts/updates/updateStatus.ts';
import type { WhatsNewFilm } from '@vantora/studio-server/films/whatsNewFilm.ts';
import { z } from 'zod';

/** A build's own notes, which also tell its film. */
export interface ReleaseNotes extends ChangelogEntry {
  scenes: WhatsNewFilm['scenes'];
}

/** The notes are not signed: nothing of them is taken but short plain texts and the addresses of pictures. */
const text = (most: number) =>
  z.string().transform((words) =>
    words
      .replaceAll(/[\s\p{Cc}]+/gu, ' ')
      .trim()
      .slice(0, most)
      .trim(),
  );
const someText = (most: number) => text(most).pipe(z.string().min(1));
const maybe = <Value extends z.ZodType>(value: Value) => value.optional().catch(undefined);
const some = <Value extends z.ZodType>(value: Value, most: number) =>
  z
    .array(z.unknown())
    .catch([])
    .transform((all) => all.flatMap((one) => value.safeParse(one).data ?? []).slice(0, most) as z.output<Value>[]);

const build = z.string().regex(/^b\d{1,9}$/);
const notes = some(someText(200), 40);

const changelogEntry = z.object({
  build,
  date: z
    .string()
    .transform((date) => /^\d{4}-\d{2}-\d{2}/.exec(date)?.[0] ?? '')
    .catch(''),
  title: someText(60),
  summary: maybe(someText(160)),
  kind: maybe(z.enum(['hotfix', 'rollback'])),
  also: some(build, 20),
  earlier: maybe(build),
  new: notes,
  improved: notes,
  fixed: notes,
});

/** `changelog.json`, newest first; what cannot be read of it is left out. */
export const readChangelog = (content: unknown): ChangelogEntry[] =>
  some(changelogEntry, 200).parse(content) as ChangelogEntry[];

/** Pictures and films of the makers: beside their releases, or on an encrypted way. */
function releaseAddress(value: unknown, folder: string): string | undefined {
  if (typeof value !== 'string' || !URL.canParse(value, `${folder}/`)) return undefined;
  const address = new URL(value, `${folder}/`);
  const isTheirs = address.protocol === 'https:' || address.origin === new URL(folder).origin;
  return isTheirs ? address.href : undefined;
}

const mediaOfScene = ['image', 'capture', 'beforeImage', 'beforeCapture'] as const;

const scene = z.looseObject({
  headline: someText(60),
  line: maybe(someText(90)),
  existing: maybe(z.boolean()),
  seconds: maybe(z.number()),
});

/** One build's own file. Nothing when it is another's, or written for a later app. `folder`: where it lies. */
export function readReleaseNotes(content: unknown, of: string, folder: string): ReleaseNotes | undefined {
  const { data: entry } = changelogEntry.extend({ schema: z.literal(1), scenes: some(scene, 8) }).safeParse(content);
  if (entry?.build !== of) return undefined;
  const { schema: _schema, scenes, ...told } = entry;
  const shown = scenes.map(({ existing, headline, line, seconds, ...more }) => {
    const media = mediaOfScene.map((name) => [name, releaseAddress(more[name], folder)]);
    return {
      ...{ headline, ...(line && { line }), ...(existing && { existing }), ...(seconds && { seconds }) },
      ...Object.fromEntries(media.filter(([, address]) => address)),
    };
  });
  const { summary, title } = told;
  const alone = { headline: title, ...(summary && { line: summary.slice(0, 90) }) };
  return { ...(told as ChangelogEntry), scenes: shown.length > 0 ? shown : [alone] };
}
