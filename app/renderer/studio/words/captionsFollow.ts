import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import type { CaptionsFollowed } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { noteError } from '../../frame/reports.ts';
import type { TextChange } from '../saves/projectFiles.ts';

const TIMED_TAG = new RegExp(`<[a-z][^>]*\\s${names.start}=[^>]*>`, 'gi');
const HEARD = new RegExp(
  String.raw`\s(?:(?:src|data-end|${[names.compositionSrc, names.start, names.duration, names.playbackStart, names.mediaStart, names.playbackRate].join('|')})="[^"]*"|${names.hidden}\b)`,
  'gi',
);

const RETYPED = new RegExp(`${CAPTION_ATTRIBUTES.retyped}="[^"]*"`, 'g');

/** When which recording is heard, and what is written in place of its words. A person may move captions by hand. */
const heardIn = (html: string): string =>
  [...html.matchAll(TIMED_TAG)]
    .map(([tag]) => tag.match(tag.includes(CAPTION_ATTRIBUTES.recording) ? RETYPED : HEARD)?.join('') ?? '')
    .filter(Boolean)
    .join('\n');

interface FollowParts {
  read: (path: ProjectPath) => Promise<string>;
  /** Works out the new captions; it writes nothing. */
  ask: (html: string, files: Record<ProjectPath, string>) => Promise<CaptionsFollowed>;
}

/**
 * Captions show what is said while it is said: whoever moves, trims or removes a clip moves its captions in the same step.
 * Answers all that is to be written, and sentences for the person.
 */
export function createCaptionsFollow({ read, ask }: FollowParts) {
  return async (changes: readonly TextChange[]): Promise<{ changes: readonly TextChange[]; told: string[] }> => {
    const asIs = { changes, told: [] };
    const pages = changes.filter(({ path }) => /\.html?$/i.test(path));
    if (pages.every(({ before, after }) => heardIn(before) === heardIn(after))) return asIs;
    try {
      const film = pages.find(({ path }) => path === FILM_PAGE);
      const before = film?.before ?? (await read(FILM_PAGE));
      const html = film?.after ?? before;
      if (!html.includes(CAPTION_ATTRIBUTES.recording)) return asIs;
      const scenes = Object.fromEntries(
        pages.flatMap(({ path, after }) => (path === FILM_PAGE ? [] : [[path, after]])),
      );
      const followed = await ask(html, scenes);
      const all = new Map(changes.map((change) => [change.path, change]));
      for (const [path, after] of Object.entries({ ...followed.files, [FILM_PAGE]: followed.html })) {
        const was = all.get(path)?.before ?? (path === FILM_PAGE ? before : await read(path));
        if (after !== was) all.set(path, { path, before: was, after });
        else all.delete(path);
      }
      return { changes: [...all.values()], told: followed.told };
    } catch (failure) {
      // The edit counts more than its captions.
      noteError(failure, 'captionsFollow');
      return asIs;
    }
  };
}

export type FollowCaptions = ReturnType<typeof createCaptionsFollow>;
