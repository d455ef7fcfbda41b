/*
 * Asks an agent, when woken, for the cuts that are likely next, and puts the answer into the trail
 * as `batch`. Each wake reads words, decisions, rules and queue afresh. Between wakes it keeps
 * only whether a request is under way, and how many decisions and received cuts the last one had.
 * A wake that comes too early is dropped, not saved up for later.
 */
import type { TabEditRequest, TabEditStretch } from '@vantora/studio-contracts/bridge/areas/tabEdits.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import type { WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';
import { requestAgent } from '../../composer/agents/agentChoice.ts';
import { useTabEdits } from '../../studio/words/tabEdits.ts';
import { trailOf } from './tabTrail.ts';

/** Only this one has a model that answers fast enough. */
const ENGINE = 'claude';
/** Decisions after which it is asked again although nothing of its last answer was shown. */
const STEP = 5;
/** Of the cuts that are offered without it, so many are told. */
const MOST_CANDIDATES = 20;

/** Asks the person's agent which cuts they are likely to make next. */
export function createTabPredictor(project: Folder, blocks: () => readonly ScriptBlock[]) {
  const trail = trailOf(project);
  let last: { decisions: number; received: number } | undefined;
  let isAsking = false;

  function isDue(): boolean {
    if (!last) return true;
    const { decisions, batch } = trail.getState();
    const decided = decisions.slice(last.decisions).map(({ cut }) => cut);
    // A cut of the agent counts as shown while it waits in the queue, or once it has been decided
    // on since the last answer.
    const wasShown = batch.length > 0 && [...useTabEdits.getState().queue, ...decided].some(({ agent }) => agent);
    // Four received cuts that were shown are followed by a new request after three decisions, one
    // before they run out. A single one still waits for one decision, and an empty answer for
    // five.
    const wait = wasShown ? Math.max(last.received - 1, 1) : STEP;
    return decisions.length - last.decisions >= wait;
  }

  return async function wake(): Promise<void> {
    const words = blocks().flatMap((block) => block.words);
    if (isAsking || requestAgent(project).engine !== ENGINE || !words.some(({ cut }) => !cut) || !isDue()) return;
    isAsking = true;
    // Taken before the wait, so decisions made while the agent thinks already count towards the
    // next request.
    const { decisions } = trail.getState();
    try {
      // A failed request passes for an empty answer: it clears the batch, and the next request
      // waits the full STEP.
      const batch = await desktop.tabEdits.predict(project, requestOf()).catch(() => []);
      last = { decisions: decisions.length, received: batch.length };
      trail.setState({ batch });
    } finally {
      isAsking = false;
    }
  };

  function requestOf(): TabEditRequest {
    const { byHand, decisions, rules } = trail.getState();
    const script = new Map<string, TabEditRequest['script'][number]>();
    // Clips of the same recording share one entry, in which their words follow one another in
    // block order.
    for (const { src, words } of blocks()) {
      const known = script.get(src) ?? { src, words: [] };
      known.words.push(
        ...words.map(({ text, source, cut }): (typeof known.words)[number] => [text, source.start, source.end, cut]),
      );
      script.set(src, known);
    }
    const decided = (kind: 'cut' | 'kept') =>
      decisions.filter((one) => one.kind === kind).map(({ cut }) => told(cut.stretch));
    return {
      script: [...script.values()],
      history: [...byHand],
      accepted: decided('cut'),
      kept: decided('kept'),
      pauseFloor: rules.pauseFloor,
      candidates: useTabEdits
        .getState()
        .queue.slice(0, MOST_CANDIDATES)
        .map(({ stretch }) => told(stretch)),
    };
  }
}

const told = ({ src, from, to, text }: WordStretch): TabEditStretch => ({ src, from, to, text });
