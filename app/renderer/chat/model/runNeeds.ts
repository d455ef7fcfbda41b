import type { SavedKey } from '@vantora/studio-contracts/bridge/areas/zentrikKey.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { entriesOf } from './runChanges.ts';

interface NeedWords {
  title: string;
  body: string;
  action: string;
}

/** Something that a run could not have made, because nobody pays for it yet. */
export interface RunNeed extends NeedWords {
  need: string;
  /** A key mends it; else something of the person's account does. */
  byKey: boolean;
  /** The run was stopped for it, and goes on once it is met. */
  stopped: boolean;
  /** What was to be made. */
  prompt: string | undefined;
  /** Media that the run came by after it. */
  made: ProjectPath[];
}

const addKey = 'Add your key';
const needs: Record<string, (what: string) => NeedWords & { byKey: boolean }> = {
  key: (what) => ({
    byKey: true,
    title: 'This needs your Zentrik key',
    body: `With a key, ${what} can be made.`,
    action: addKey,
  }),
  new_key: (what) => ({
    byKey: true,
    title: 'Zentrik did not take your key',
    body: `With another key, ${what} can be made.`,
    action: 'Change your key',
  }),
  vna_usage: (what) => ({
    byKey: true,
    title: 'This month’s usage is used up',
    body: `Your own key can pay for ${what}.`,
    action: addKey,
  }),
  llm_usage: () => ({
    byKey: true,
    title: 'Zibbo has used up this month’s work',
    body: 'With your own key it goes on.',
    action: addKey,
  }),
  credits: (what) => ({
    byKey: false,
    title: 'Your key has no credits left',
    body: `With more credits, ${what} can be made.`,
    action: 'Add credits',
  }),
  vna_plan: (what) => ({
    byKey: false,
    title: 'Your plan does not cover this',
    body: `A larger plan pays for ${what}.`,
    action: 'See plans',
  }),
  llm_plan: () => ({
    byKey: false,
    title: 'Your plan does not include Zibbo’s work',
    body: 'With a larger plan it goes on.',
    action: 'See plans',
  }),
};

const ofTemplate: Record<string, Partial<NeedWords>> = {
  key: { title: 'This template needs your Zentrik key', body: 'Its clips are made with your own key.' },
  new_key: { body: 'This template’s clips are made with your own key.' },
  credits: { body: 'This template’s clips are paid with credits.' },
};

/** What a run's log still asks for, each need once. */
export function runNeeds(log: readonly LogEntry[], key: SavedKey): RunNeed[] {
  const hasKey = key?.at === 'saved' && !key.rejected;
  const asked = new Map(entriesOf(log, 'zentrikKey').map((entry) => [entry.need, entry]));
  return [...asked.values()].flatMap(({ at, makes, need, prompt, stopped = false }) => {
    const words =
      Object.hasOwn(needs, need) && needs[need]!(makes && makes !== 'template' ? `the ${makes}` : 'what you asked for');
    if (!words || typeof at !== 'number' || (words.byKey && hasKey)) return [];
    const made = entriesOf(log, 'write')
      .filter((write) => (write.at ?? 0) > at && isMedia(write.path))
      .map(({ path }) => path);
    return { ...words, ...(makes === 'template' && ofTemplate[need]), need, stopped, prompt, made };
  });
}
