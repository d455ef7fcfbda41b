/*
 * Copies the saved inspirations that a request names into its project and writes the part of the
 * prompt that describes them. `prepareInspirations` comes first: it puts the clip, the picture and
 * a JSON note into a folder for each and points the attachment there. `inspirationsText` later
 * reads those notes back, so the store is not needed at that point. Both also take in the ids of
 * attached Moments, because an agent records what it took from either kind in the same picks file.
 */
import { createInspirationList } from '@vantora/making/inspirations/inspirationList.ts';
import { clipFile, isKept, posterFile } from '@vantora/making/inspirations/inspirationRecord.ts';
import type { NewJob } from '@vantora/runs/jobTable.ts';
import { quote } from '@vantora/runs/prompt/quote.ts';
import { allowPicks, PICKS_FILE } from '@vantora/runs/requests/inspirationPicks.ts';
import { inspirationCopies } from '@vantora/runs/runFolders.ts';
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { cloneFile } from '@vantora/system/files/cloneCopy.ts';
import { readInside, replaceUnder, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { z } from 'zod';
import { momentFolders } from './momentFolders.ts';

/** In the folder of each: what there is of it. */
const note = z.object({
  id: z.string(),
  title: z.string(),
  link: z.string().optional(),
  video: z.string().optional(),
  picture: z.string().optional(),
});

/**
 * Works before and after preparation: `inspiration:abc` and a folder path ending in `/abc` both
 * give `abc`. With neither sign in the path, -1 + 1 makes 0 and the whole path is the id.
 */
const idOf = ({ path }: Attachment) => path.slice(Math.max(path.lastIndexOf(':'), path.lastIndexOf('/')) + 1);

/** Brings what the person has saved, and names in a request, into the project, where its agent can look at it. */
export async function prepareInspirations(
  { attachments = [], projectPath: project }: Pick<NewJob, 'attachments' | 'projectPath'>,
  store: Folder,
): Promise<Pick<NewJob, 'attachments'> | undefined> {
  const named = attachments.filter(({ kind }) => kind === 'inspiration');
  const ids = [...momentFolders(attachments).keys(), ...named.map(idOf)];
  // Comes before the return below, since a request with Moments and no inspirations needs its ids
  // allowed too.
  if (ids.length > 0) await allowPicks(project, ids);
  if (named.length === 0) return undefined;
  const list = createInspirationList(store, () => undefined);

  async function bring(attachment: Attachment): Promise<Attachment> {
    const id = idOf(attachment);
    const path: ProjectPath = `${inspirationCopies}/${id}`;
    // The note is written after the media, so its presence stands for a finished copy.
    const isThere = () => unlessMissing(readInside(project, `${path}/inspiration.json`));
    const record = await list.find(id);
    // Without a record the id is nothing but text from the attachment, so it must be a single
    // plain name before it is used in a path.
    if (!record) {
      // It was removed since: a request that is sent again has its copy.
      if (/^[\w-]+$/.test(id) && (await isThere())) return { ...attachment, path };
      throw new Refusal(`“${attachment.name ?? 'This inspiration'}” is no longer saved. Take it out of the message.`);
    }
    // A missing clip or picture spreads `false`, which adds no key, so the note names just the
    // files that exist.
    const files = {
      ...(isKept(record.clip) && { video: ['clip.mp4', clipFile(store, id)] as const }),
      ...(record.posterType && { picture: ['picture.webp', posterFile(store, id)] as const }),
    };
    // Skipped when the note is there. A copy that broke off before it has none, and its files are
    // then replaced from the start.
    if (!(await isThere()))
      for (const [name, file] of Object.values(files))
        await replaceUnder(project, `${path}/${name}`, (temporary) => cloneFile(file, temporary));
    // Written last: a folder that has it is whole.
    await writeJsonInside(project, `${path}/inspiration.json`, {
      id,
      title: record.title,
      ...(record.url && { link: record.url }),
      ...Object.fromEntries(Object.entries(files).map(([what, [name]]) => [what, name])),
    });
    return { ...attachment, path };
  }
  const ready: Attachment[] = [];
  // Other kinds pass through unchanged, and the order of the attachments stays the same.
  for (const one of attachments) ready.push(one.kind === 'inspiration' ? await bring(one) : one);
  return { attachments: ready };
}

/** Tells an agent of them, and how the person learns what it took from which. */
export async function inspirationsText(project: Folder, attachments: readonly Attachment[]): Promise<string> {
  // Leaves out inspirations that have not been prepared, as their path does not point to a folder
  // with a note.
  const named = attachments.filter(({ kind, path }) => kind === 'inspiration' && path.startsWith(inspirationCopies));
  const lines = await Promise.all(
    named.map(async ({ path }) => {
      // A missing or malformed note fails the whole text instead of silently leaving one
      // inspiration out.
      const { id, link, picture, title, video } = note.parse(
        JSON.parse(String(await readInside(project, `${path}/inspiration.json`))),
      );
      const parts = [
        video && `the video ${quote(`${path}/${video}`)}`,
        picture && `a picture of it, ${quote(`${path}/${picture}`)}`,
        link && `from ${quote(link)}`,
      ].filter(Boolean);
      return `- ${quote(title)} (id ${id}): ${parts.join('; ')}`;
    }),
  );
  const moments = [...momentFolders(attachments).keys()];
  // An empty string means that there is nothing to add to the prompt.
  if (named.length + moments.length === 0) return '';
  return [
    ...(lines.length > 0
      ? [
          'Inspirations that the person has saved and picked for this request:',
          ...lines,
          'Look at them before you begin, and make the film after them. Their own pictures and sound come into the film only where the person asks for it. Never change these folders.',
        ]
      : []),
    `When you have taken something from an inspiration${moments.length > 0 ? ` or a Moment (${moments.map(quote).join(', ')})` : ''}, write it down in ${PICKS_FILE}: {"picks":[{"id":"its id","took":"what you took, in a few words for the person"}]}.`,
  ].join('\n');
}
