import { readSpeakerNames } from '@vantora/core/words/speakers.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { SpeakerNames } from '@vantora/studio-contracts/words/speakerNames.ts';
import type { WordEdit, WordEditAnswer, WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';
import { FILM_PAGE } from '../clipKey.ts';
import { fail, refuse, type EditParts } from './editParts.ts';

type WordParts = Pick<EditParts, 'projectPath' | 'edit' | 'read' | 'blockReason' | 'tell'> & {
  /** Works out the new texts; it writes nothing. */
  service: () => Pick<typeof desktop.words, 'edit' | 'fix' | 'speak' | 'speakers'>;
};
type Rewritten = Exclude<WordEditAnswer, { refused: string }>;

const VERBS = { cut: ['cut', 'Cut'], restore: ['put back', 'Put back'], mute: ['silence', 'Silence'] } as const;

/** The film, edited by its spoken words. */
export function createWordEdits({
  projectPath,
  edit,
  read,
  blockReason,
  tell,
  service,
}: WordParts): EditCallbacks['words'] {
  /** `work` gets the film's page; what it throws is told after `failing`, a refusal as it is. */
  async function rewrite(failing: string, work: (html: string) => Promise<WordEditAnswer & { label?: string }>): Saved {
    const blocked = blockReason();
    if (blocked !== null) return refuse(tell, blocked);
    try {
      const before = await read(FILM_PAGE);
      const answer = await work(before);
      if ('refused' in answer) return refuse(tell, answer.refused);
      const was: Record<ProjectPath, string> = { ...answer.was, [FILM_PAGE]: before };
      const files = Object.entries({ ...answer.files, [FILM_PAGE]: answer.html }).map(([path, after]) => {
        const change = (text: string) => {
          if (text !== (was[path] ?? text))
            throw new Refusal(`${failing}: ${path} changed while the edit was made. Try again.`);
          return after;
        };
        return [path, change] as const;
      });
      const saved = await edit({ label: answer.label ?? '', files: new Map(files), failing });
      if (saved.status === 'saved' && answer.told?.length) tell([...new Set(answer.told)].join(' '));
      return saved;
    } catch (failure) {
      return fail(tell, failure, failing);
    }
  }

  /** Each on the text that the one before has left. */
  async function apply(
    edits: readonly WordEdit[],
    { label, allOrNothing }: { label?: string | undefined; allOrNothing?: true } = {},
  ) {
    const kinds = new Set(edits.map(({ kind }) => kind));
    const [verb, title] = VERBS[kinds.size === 1 ? edits[0]!.kind : 'cut'];
    const written: WordEdit[] = [];
    const saved = await rewrite(`Could not ${verb} those words`, async (html) => {
      let all: Required<Rewritten> = { html, files: {}, was: {}, told: [] };
      let refused: string | undefined;
      for (const one of edits) {
        const answer = await service().edit(projectPath, all.html, one, all.files);
        if ('refused' in answer) refused ??= answer.refused;
        if ('refused' in answer || (answer.html === all.html && !Object.keys(answer.files ?? {}).length)) continue;
        const { files, was, told = [] } = answer;
        all = {
          html: answer.html,
          files: { ...all.files, ...files },
          was: { ...was, ...all.was },
          told: [...all.told, ...told],
        };
        written.push(one);
      }
      if (written.length === 0 || (allOrNothing && refused)) return { refused: refused ?? 'Nothing to change.' };
      return {
        ...all,
        label:
          label ?? `${title} ${written.length === 1 ? `“${short(written[0]!.text)}”` : `${written.length} passages`}`,
      };
    });
    return { saved, written: saved.status === 'saved' ? written : [] };
  }
  const one = (kind: WordEdit['kind']) => async (at: WordStretch) => (await apply([{ ...at, kind }])).saved;

  return {
    cut: one('cut'),
    restore: one('restore'),
    mute: one('mute'),
    async cutAll(all, label) {
      const edits = all.map((at) => ({ ...at, kind: 'cut' as const }));
      const { written } = await apply(edits, { label });
      return all.filter((_, at) => written.includes(edits[at]!));
    },
    editAll: async (edits, label) => (await apply(edits, { label, allOrNothing: true })).written.length > 0,

    async fix({ text: old, purpose: _purpose, ...at }, text) {
      const saved = await rewrite('Could not fix those words', async (html) => {
        const spoken = await service().speak(projectPath, { ...at, text });
        if ('signIn' in spoken) return { refused: 'Sign in to have new words spoken in this voice.' };
        if ('refused' in spoken) return spoken;
        const answer = await service().fix(projectPath, html, {
          ...at,
          audio: spoken.audio,
          duration: spoken.duration,
        });
        return { ...answer, label: `Fix ${short(old)} → ${short(text)}` };
      });
      return { kind: saved.status === 'saved' ? 'done' : 'not' };
    },

    async setSpeakers(names, label, base) {
      const saved = await rewrite('Could not save the speakers', async (html) => {
        const merged = base ? (mergeThreeWays(readSpeakerNames(html), base, names) as SpeakerNames) : names;
        return { ...(await service().speakers(projectPath, html, merged)), label };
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
