/*
 * Matches picks by id against moments from the ideas neighbour and from saved inspirations, and
 * hands the matches to MomentRows.
 */
import type { PromptMoment } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { neighbour } from '../../composer/neighbours.ts';
import { clipOf, pictureOf, useSaved } from '../../inspirations/savedStore.ts';
import { MomentRows } from '../sent/SentThings.tsx';

/** What an agent took from which inspiration, as far as that is still there. */
export function TakenRows({ picks }: { picks: readonly { id: string; took: string }[] }) {
  const { inspirations } = useSaved();
  // The neighbour's moments come first, so find prefers them when both lists hold an id.
  const known: PromptMoment[] = [
    ...(neighbour('ideas')?.moments() ?? []),
    ...inspirations.map((saved) => {
      const [clip, still] = [clipOf(saved), pictureOf(saved)];
      return { id: saved.id, name: saved.title, ...(clip && { clip }), ...(still && { still }) };
    }),
  ];
  return (
    <MomentRows
      rows={picks.flatMap(({ id, took }) => {
        const moment = known.find((one) => one.id === id);
        // The empty list makes flatMap drop an unknown pick without leaving a gap.
        return moment ? [{ moment, took }] : [];
      })}
    />
  );
}
