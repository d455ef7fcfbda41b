/*
 * Lists avatars, their looks and their pictures for pages where a person chooses a presenter.
 * Lists come from the avatar library, and a refusal by it becomes an ordinary answer with `at:
 * 'refused'`, not an error. Pictures are asked for one by one by id, and the page receives their
 * bytes as a data address or null. For looks the order matters: `avatarLooks:list` notes each
 * picture's link, and `avatarLooks:picture` finds only links noted that way.
 */
import { usedFirst } from '@vantora/making/avatars/avatarUse.ts';
import type { Refused } from '@vantora/making/reply.ts';
import type { avatarLooksBridge } from '@vantora/studio-contracts/bridge/areas/avatarLooks.ts';
import type { presentersBridge } from '@vantora/studio-contracts/bridge/areas/presenters.ts';
import type { voicesBridge } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Host } from '../host.ts';
import { voicesOf } from './voiceService.ts';

/**
 * Presenters in one answer of `presenters:list`.
 */
const pageSize = 24;
/**
 * The library's `answer` becomes the message, and `need` is added only where the refusal names
 * one.
 */
const refusedAs = ({ answer: message, need }: Refused) => ({ at: 'refused' as const, message, ...(need && { need }) });

/** Who can speak a script, for people who choose by faces. */
export function buildPresenterHandlers(host: Host) {
  const { avatars, who } = voicesOf(host);
  const { library } = avatars;
  // A missing link or picture ends as null, which lets callers pass on a failed lookup without a
  // check.
  const addressOf = async (link: string | undefined, signal: AbortSignal) => {
    const picture = await library.pictureOf({ preview_image_url: link }, signal);
    // Browsers tell by the picture itself of which kind it is.
    return picture ? `data:image/jpeg;base64,${picture.toString('base64')}` : null;
  };
  // Looks through the person's own avatars first, so they win over stock ones with the same id,
  // and stock is read only when that finds nothing. A list that was refused counts as one without
  // a match.
  async function find(id: string, signal: AbortSignal) {
    for (const read of [library.own, library.stock]) {
      const rows = await read(signal);
      const found = 'answer' in rows ? undefined : rows.find((one) => one.id === id);
      if (found) return found;
    }
    return undefined;
  }
  /** Of the looks that a page has been told of. */
  const lookPictures = new Map<string, string | undefined>();

  return {
    async 'presenters:list'({ signal }, cursor) {
      const rows = await library.stock(signal);
      if ('answer' in rows) return refusedAs(rows);
      // The cursor is the position of the first row. Anything but a positive whole number starts
      // at 0.
      const from = Number.isInteger(cursor) && cursor > 0 ? cursor : 0;
      // Rows are sorted by use before the page is cut, so positions refer to the sorted list. With
      // 60 rows the pages start at 0, 24 and 48; after the last, 72 is past the end and `next` is
      // null.
      const page = usedFirst(rows, await avatars.uses.of(who())).slice(from, from + pageSize);
      const value = page.map(({ gender = null, id, looks_count: looks, name }) => ({ id, name, gender, looks }));
      return { at: 'ready', value, next: from + pageSize < rows.length ? from + pageSize : null };
    },
    'presenters:picture': async ({ signal }, id) => addressOf((await find(id, signal))?.preview_image_url, signal),

    async 'avatarLooks:list'({ signal }, avatarId) {
      const looks = await library.looksOf(avatarId, signal);
      if ('answer' in looks) return refusedAs(looks);
      // Kept for `avatarLooks:picture`, which gets nothing but an id. Links stay from earlier
      // lists, and a newer list replaces those of the same looks.
      for (const { id, preview_image_url: link } of looks) lookPictures.set(id, link);
      const value = looks.map(({ id, name, preferred_orientation: orientation = 'landscape' }) => ({
        ...{ id, name, orientation },
      }));
      return { at: 'ready', value };
    },
    'avatarLooks:picture': async ({ signal }, id) => addressOf(lookPictures.get(id), signal),

    async 'voices:avatar'({ signal }, avatarId) {
      const avatar = await find(avatarId, signal);
      // An unknown avatar and one without a default voice get the same refusal.
      const id = avatar?.default_voice_id;
      if (!id) return { at: 'refused', message: 'This avatar has no voice of its own. Choose one.' };
      return { at: 'ready', value: { voice_id: id, name: `${avatar.name}’s own voice` } };
    },
  } satisfies Partial<Handlers<typeof presentersBridge & typeof avatarLooksBridge & typeof voicesBridge>>;
}
