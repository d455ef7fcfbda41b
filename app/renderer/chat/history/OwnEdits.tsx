import { FoldButton } from '@vantora/kit/controls/FoldButton.tsx';
import type { HistoryRow } from '@vantora/studio-contracts/history/historyStep.ts';
import { stepName } from '@vantora/studio-contracts/history/stepName.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { useFlag } from '../../frame/flags.ts';
import { useChats } from '../../runs/chats.ts';
import { useRuns } from '../../runs/runList.ts';
import { GoToStep } from './GoToStep.tsx';
import { useHistorySteps } from './historySteps.ts';
import { countOf } from '../model/fileEditWords.ts';
import { WentBack } from './WentBack.tsx';

interface OwnEditsProps {
  /** Runs between which the edits were made, by `runKey`; none: the chat's end on that side. */
  after: string | undefined;
  before: string | undefined;
}

/** What the person changed by hand between two requests, with the ways back to it. */
export function OwnEdits({ after, before }: OwnEditsProps) {
  // A fork shows what its root had; any other chat nothing from before its time.
  const chatBegan = useChats(
    ({ current, starts }) => starts.find(({ forkOf, id }) => id === current && forkOf === undefined)?.at,
  );
  const from = useRuns(({ runs }) => (after === undefined ? chatBegan : runs.get(after)?.startedAt)) ?? -Infinity;
  const to = useRuns(({ runs }) => (before === undefined ? undefined : runs.get(before)?.startedAt)) ?? Infinity;
  const run = useRuns(({ runs }) => (before === undefined ? undefined : runs.get(before)?.historyEntryId));
  const edits = useHistorySteps(
    useShallow(({ steps }) => steps.filter((step) => isFilmEdit(step) && step.endedAt > from && step.endedAt <= to)),
  );
  const wentBack = useHistorySteps(({ steps }) => {
    const step = steps.find(({ wentBackBefore }) => wentBackBefore);
    const { id, turn } = steps.find((one) => one.id === run) ?? {};
    const isOfRun = step && (step.id === id || (turn !== undefined && step.turn === turn));
    // Only an agent's own steps have a card. Any other change lies where it was made, also one that has no line here.
    const isHere = step?.who.kind === 'agent' ? isOfRun : step && step.endedAt > from && step.endedAt <= to;
    return isHere ? step : undefined;
  });
  if (edits.length === 0 && !wentBack) return null;
  const cut = edits.filter(({ endedAt }) => endedAt < (wentBack?.endedAt ?? Infinity)).length;
  return (
    <div data-own-edits className="@container flex flex-col text-tool text-ink-3">
      <EditRun edits={edits.slice(0, cut)} />
      {wentBack && <WentBack step={wentBack} />}
      <EditRun edits={edits.slice(cut)} />
    </div>
  );
}

/** Edits that follow one another fold into one line. */
function EditRun({ edits }: { edits: readonly HistoryRow[] }) {
  const [open, setOpen] = useState(false);
  const folds = useFlag('desktop-collapse-edits') && edits.length > 1;
  const made = edits.filter(({ out }) => !out).length;
  return (
    <>
      {folds && (
        <FoldButton open={open} onClick={() => setOpen(!open)}>
          {made === 0 ? `${edits.length} edits undone` : `You made ${countOf(made, 'edit')}`}
          {made > 0 && made < edits.length && `, ${edits.length - made} undone`}
        </FoldButton>
      )}
      {(open || !folds) && edits.map((edit) => <EditRow key={edit.id} edit={edit} />)}
    </>
  );
}

/** Files that only came into the project, with a message as a rule, have changed nothing of the film. */
const isFilmEdit = ({ files, ownEdit }: HistoryRow) =>
  ownEdit === true && !files.every(({ before, path }) => before === null && isMedia(path));

function EditRow({ edit }: { edit: HistoryRow }) {
  const { id, out } = edit;
  return (
    <div className="group flex min-h-[26px] flex-wrap items-center gap-x-1.5">
      <span className={`min-w-0 flex-1 truncate ${out ? 'line-through' : ''}`}>{stepName(edit)}</span>
      <GoToStep
        step={id}
        side={out ? 'after' : 'before'}
        className="opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
      />
    </div>
  );
}
