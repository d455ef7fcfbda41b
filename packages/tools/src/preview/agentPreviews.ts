/*
 * Keeps a hidden film page open per project and lends it to one look at a time. A look takes the
 * project's turn, compares the signature of the files with that of the open page, and loads a new
 * page if they differ. The page stays for later looks until it has idled for 30 seconds, is gone,
 * or must give up its place. The map of open entries decides throughout: an entry that is no
 * longer in it counts as gone.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { Folder, Size } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import type { FilmPage } from '@vantora/studio-server/captures/filmPages.ts';
import type { FilmAccess } from '../filmAccess.ts';

const idleMs = 30_000;

export class NoFilm extends Refusal {
  constructor() {
    super('There is no film yet: index.html has no element with data-composition-id.');
  }
}

export interface AgentPreview extends Size {
  page: FilmPage;
  /** Another one when a file of the project has changed. */
  version: string;
}

/**
 * Stored before its page has loaded; a load that fails takes the entry out of the map again.
 */
interface Entry {
  version: string;
  preview: Promise<AgentPreview>;
  rest?: NodeJS.Timeout;
}

export type PreviewParts = Pick<FilmAccess, 'filmPages' | 'signatureOf' | 'addressOf'> & {
  pictures: Pick<FilmAccess['pictures'], 'sizeOf'>;
};

/**
 * One hidden page for each project that agents look at. It always shows the files as they are now; looks come one after
 * the other, since a page stands at one moment at a time.
 */
export function createAgentPreviews({ filmPages, signatureOf, addressOf, pictures }: PreviewParts) {
  const open = new Map<string, Entry>();
  const turns = new Map<string, ReturnType<typeof createSlots>>();

  async function close(key: string, entry = open.get(key)) {
    if (!entry) return;
    clearTimeout(entry.rest);
    // A late close may still carry an old entry, and a newer one under the same key has to stay.
    if (open.get(key) === entry) open.delete(key);
    await entry.preview.then(({ page }) => page.close()).catch(() => undefined);
  }

  async function load(project: Folder, version: string): Promise<AgentPreview> {
    const size = await pictures.sizeOf({ dir: project }, FILM_PAGE);
    if (!size) throw new NoFilm();
    const page = await filmPages.open({ address: addressOf(projectIdOf(project)), size, queue: 'agents' });
    return { ...size, page, version };
  }

  async function current(key: string, project: Folder): Promise<Entry> {
    const version = await signatureOf(project);
    const known = open.get(key);
    if (known?.version === version) return known;
    // The look already holds the project's turn here, so this closes directly; asking for the
    // single turn again would wait for itself.
    await close(key, known);
    const entry: Entry = { version, preview: load(project, version) };
    open.set(key, entry);
    entry.preview.then(
      ({ page }) => {
        page.onGone(() => open.get(key) === entry && open.delete(key));
        // Another film waits for the place.
        page.spare(() => void inTurn(key, () => close(key, entry)));
      },
      () => open.delete(key),
    );
    return entry;
  }

  function inTurn<Answer>(key: string, work: () => Promise<Answer>): Promise<Answer> {
    const turn = turns.get(key) ?? createSlots(1);
    turns.set(key, turn);
    return turn(work);
  }

  return {
    look<Answer>(
      project: Folder,
      signal: AbortSignal,
      work: (preview: AgentPreview) => Promise<Answer>,
    ): Promise<Answer> {
      const key = pathKey(project);
      async function once(isLast: boolean): Promise<Answer> {
        signal.throwIfAborted();
        const entry = await current(key, project);
        clearTimeout(entry.rest);
        try {
          return await work(await entry.preview);
        } catch (failure) {
          // The page has crashed on the way; a new one may do better.
          if (isLast || failure instanceof Refusal || open.get(key) === entry) throw failure;
          // A load that failed without a Refusal gets here too, as its entry has left the map by
          // then. The second try is the last.
          return await once(true);
        } finally {
          // After a retry the map holds another entry, so the outer call sets no timer for the
          // page that is gone.
          if (open.get(key) === entry)
            entry.rest = setTimeout(() => void inTurn(key, () => close(key, entry)), idleMs).unref();
        }
      }
      return inTurn(key, () => once(false));
    },
    closeAll: () => Promise.all([...open.keys()].map((key) => close(key))),
  };
}

export type AgentPreviews = ReturnType<typeof createAgentPreviews>;
