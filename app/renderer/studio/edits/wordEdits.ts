import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { readSpeakerNames } from '@vantora/core/words/speakers.ts';
import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { SpeakerNames } from '@vantora/studio-contracts/words/speakerNames.ts';
import type { WordEdit, WordEditAnswer, WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';
import { fail, refuse, type EditParts, type ExpectEdit } from './editParts.ts';

type WordParts = Pick<EditParts, 'projectPath' | 'edit' | 'read' | 'blockReason' | 'tell'> & {
  /** Works out the new texts; it writes nothing. */
  service: () => Pick<typeof desktop.words, 'edit' | 'fix' | 'speak' | 'speakers'>;
  /** A file as it is on disk once the edits before this one are written. */
  readSaved: (path: ProjectPath) => Promise<string>;
  /** The film shows these files as they are on disk: word of a change may be late. */
  catchUp: (paths: readonly ProjectPath[]) => Promise<void>;
} & ExpectEdit;
/** Another program may write while the new texts are worked out. */
const MOST_TRIES = 3;
/** What is paid for is not asked for again. */
const ONCE = 1;

/** `before`: the film's page that the new texts were worked out from. */
type Rewritten =
  | { refused: string }
  | { stopped: true }
  | (Exclude<WordEditAnswer, { refused: string }> & { before: string; label: string; coalesceKey?: string });

const VERBS = { cut: ['cut', 'Cut'], restore: ['put back', 'Put back'], mute: ['silence', 'Silence'] } as const;

/** The film, edited by its spoken words. */
export function createWordEdits({
  projectPath,
  edit,
  read,
  readSaved,
  catchUp,
  expect,
  blockReason,
  tell,
  service,
}: WordParts): EditCallbacks['words'] {
  /** What `work` throws is told after `failing`, a refusal as it is. */
  async function rewrite(failing: string, work: () => Promise<Rewritten>, tries = MOST_TRIES): Saved {
    const blocked = blockReason();
    if (blocked !== null) return refuse(tell, blocked);
    try {
      const answer = await work();
      if ('stopped' in answer) return { status: 'refused', reason: 'Stopped' };
      if ('refused' in answer) return refuse(tell, answer.refused);
      const was: Record<ProjectPath, string> = { ...answer.was, [FILM_PAGE]: answer.before };
      const files = new Map<ProjectPath, (text: string) => string>();
      for (const [path, after] of Object.entries({ [FILM_PAGE]: answer.html, ...answer.files })) {
        // Nothing of the person's is lost by asking again, so this is no conflict that stops all saving.
        const changed = `${failing}: ${path} changed while the edit was made. Try again.`;
        const before = await readSaved(path);
        if (before !== (was[path] ?? before)) {
          if (tries <= 1) return refuse(tell, changed);
          await catchUp([path]);
          return await rewrite(failing, work, tries - 1);
        }
        files.set(path, (text) => {
          if (text !== before) throw new Refusal(changed);
          return after;
        });
      }
      const { coalesceKey, label } = answer;
      const step = { label, ...(coalesceKey && { coalesceKey, coalesceMs: null }) };
      const saved = await edit({ ...step, files, failing, hasCaptions: true });
      if (saved.status === 'saved' && answer.told?.length) tell(answer.told.join(' '));
      return saved;
    } catch (failure) {
      return fail(tell, failure, failing);
    }
  }

  let last: Promise<unknown> = Promise.resolve();
  /** Who cuts fast makes the next cut before this one is written: each is worked out from the film that the last one left. */
  function apply(...edits: Parameters<typeof applyNow>): ReturnType<typeof applyNow> {
    const next = () => applyNow(...edits);
    const mine = last.then(next, next);
    last = mine;
    return expect(mine);
  }

  /** `label` gets, and `made` answers, the places of the edits that changed something. */
  async function applyNow(
    edits: WordEdit[],
    { label, allOrNothing }: { label?: (made: number[]) => string | undefined; allOrNothing?: true } = {},
  ) {
    const kinds = new Set(edits.map(({ kind }) => kind));
    const [verb, title] = VERBS[kinds.size === 1 ? edits[0]!.kind : 'cut'];
    let made: number[] = [];
    const saved = await rewrite(`Could not ${verb} those words`, async () => {
      const before = await read(FILM_PAGE);
      const { firstRefusal, ...answer } = await service().edit(projectPath, before, edits);
      made = answer.made;
      if (made.length === 0 || (allOrNothing && firstRefusal)) return { refused: firstRefusal ?? 'Nothing to change.' };
      const what = made.length === 1 ? `“${short(edits[made[0]!]!.text)}”` : `${made.length} passages`;
      return { ...answer, before, label: label?.(made) ?? `${title} ${what}` };
    });
    return { saved, made: saved.status === 'saved' ? made : [] };
  }
  const one = (kind: WordEdit['kind']) => async (at: WordStretch) => (await apply([{ ...at, kind }])).saved;

  return {
    cut: one('cut'),
    restore: one('restore'),
    mute: one('mute'),
    async cutAll(all, label) {
      const edits = all.map((at) => ({ ...at, kind: 'cut' as const }));
      const cut = (made: number[]) => made.map((place) => all[place]!);
      const { made } = await apply(edits, {
        label: (made) => (typeof label === 'function' ? label(cut(made)) : label),
      });
      return cut(made);
    },
    editAll: async (edits, label) => (await apply(edits, { label: () => label, allOrNothing: true })).made.length > 0,

    async fix({ text: old, purpose: _purpose, ...at }, text) {
      const undo = { key: `words:one-undo:${crypto.randomUUID()}`, label: `Fix ${short(old)} → ${short(text)}` };
      const put = async (audio: ProjectPath, duration: Seconds) => {
        const before = await read(FILM_PAGE);
        const answer = await service().fix(projectPath, before, { ...at, audio, duration });
        return { ...answer, before, label: undo.label, coalesceKey: undo.key };
      };
      let need: PayNeed | undefined;
      const saved = await rewrite(
        'Could not fix those words',
        async () => {
          // Nobody pays for words that have no place in the film.
          const tried = await put(at.src, at.to - at.from);
          if ('refused' in tried) return tried;
          const spoken = await service().speak(projectPath, { ...at, text }, undo);
          if ('signIn' in spoken) return { refused: 'Sign in to have new words spoken in this voice.' };
          if ('refused' in spoken) need = spoken.need;
          // Speaking takes seconds, in which the film may be edited.
          return 'audio' in spoken ? put(spoken.audio, spoken.duration) : spoken;
        },
        ONCE,
      );
      return { kind: saved.status === 'saved' ? 'done' : 'not', ...(need && { need }) };
    },

    async setSpeakers(names, label, base) {
      const saved = await rewrite('Could not save the speakers', async () => {
        const before = await read(FILM_PAGE);
        const merged = base ? (mergeThreeWays(readSpeakerNames(before), base, names) as SpeakerNames) : names;
        return { ...(await service().speakers(projectPath, before, merged)), before, label };
      });
      return saved.status === 'saved';
    },
  };
}

const short = (text: string) => (text.length > 32 ? `${text.slice(0, 31).trimEnd()}…` : text);

/** What is there now, changed as `wanted` differs from `base`: whatever somebody else has changed meanwhile stays. */
export function mergeThreeWays(now: unknown, base: unknown, wanted: unknown): unknown {
  if (Array.isArray(wanted)) {
    const [current, old] = [now, base].map((list) => (Array.isArray(list) ? list : [])) as [unknown[], unknown[]];
    return [...without(current, without(old, wanted)), ...without(wanted, old)];
  }
  if (!isRecord(wanted)) return JSON.stringify(base) === JSON.stringify(wanted) ? now : wanted;
  const [current, old] = [now, base].map((one) => new Map(Object.entries(isRecord(one) ? one : {})));
  const asked = new Map(Object.entries(wanted));
  const merged = [...new Set([...current!.keys(), ...asked.keys()])].map((key) => [
    key,
    mergeThreeWays(current!.get(key), old!.get(key), asked.get(key)),
  ]);
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
}

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** One copy less for each that `others` holds. */
function without(list: readonly unknown[], others: readonly unknown[]): unknown[] {
  const left = others.map((item) => JSON.stringify(item));
  return list.filter((item) => {
    const at = left.indexOf(JSON.stringify(item));
    return at === -1 || left.splice(at, 1).length === 0;
  });
}
