import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { HistoryRow } from '@vantora/studio-contracts/history/historyStep.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { useRuns } from '../runs/runList.ts';
import { GoToStep } from './GoToStep.tsx';
import { useHistorySteps } from './historySteps.ts';
import { WentBack } from './WentBack.tsx';

interface OwnEditsProps {
  /** Runs between which the edits were made, by `runKey`; none: the chat's end on that side. */
  after: string | undefined;
  before: string | undefined;
}

/** What the person changed by hand between two requests, with the ways back to it. */
export function OwnEdits({ after, before }: OwnEditsProps) {
  const from = useRuns(({ runs }) => (after === undefined ? undefined : runs.get(after)?.startedAt)) ?? -Infinity;
  const to = useRuns(({ runs }) => (before === undefined ? undefined : runs.get(before)?.startedAt)) ?? Infinity;
  const run = useRuns(({ runs }) => (before === undefined ? undefined : runs.get(before)?.historyEntryId));
  const edits = useHistorySteps(
    useShallow(({ steps }) => steps.filter((step) => isFilmEdit(step) && step.endedAt > from && step.endedAt <= to)),
  );
  const wentBack = useHistorySteps(({ steps }) => steps.find((step) => step.wentBackBefore));
  const [open, setOpen] = useState(false);
  const isHere = wentBack && (wentBack.id === run || edits.includes(wentBack));
  if (edits.length === 0 && !isHere) return null;
  return (
    <div data-own-edits className="flex flex-col text-tool text-ink-3">
      {edits.length === 1 && <EditRow edit={edits[0]!} />}
      {edits.length > 1 && (
        <>
          <button
            type="button"
            aria-expanded={open}
            onClick={() => setOpen(!open)}
            className="flex h-[26px] w-fit items-center gap-1 transition-colors hover:text-ink"
          >
            You made {edits.length} edits
            <Icon name={open ? 'chevronDown' : 'chevronRight'} size={12} />
          </button>
          {open && edits.map((edit) => <EditRow key={edit.id} edit={edit} />)}
        </>
      )}
      {isHere && <WentBack step={wentBack} />}
    </div>
  );
}

/** Files that only came into the project, with a message as a rule, have changed nothing of the film. */
const isFilmEdit = ({ files, ownEdit }: HistoryRow) =>
  ownEdit === true && !files.every(({ before, path }) => before === null && isMedia(path));

function EditRow({ edit }: { edit: HistoryRow }) {
  const { id, label, layer, out } = edit;
  return (
    <div className="group flex h-[26px] items-center gap-1.5">
      <span className={`min-w-0 flex-1 truncate ${out ? 'line-through' : ''}`}>
        {label}
        {layer?.name && !label.includes(layer.name) && ` ${layer.name}`}
      </span>
      <span className="opacity-0 transition-opacity group-hover:opacity-100 focus-within:opacity-100">
        <GoToStep step={id} side={out ? 'after' : 'before'} />
      </span>
    </div>
  );
}
