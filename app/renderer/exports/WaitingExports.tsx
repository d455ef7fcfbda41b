/*
 * Lists a project's waiting exports and lets a person reorder them, showing the new order before
 * the main line has confirmed it. Dragging and the keyboard both go through `move`, which holds
 * the new rows in state and then has `ask` send the position. The held rows give way once
 * `waiting` arrives in another order, or when the request fails.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { dragAlong } from '@vantora/kit/surfaces/dragAlong.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import { useRef, useState, type KeyboardEvent } from 'react';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { systemWords } from '../frame/platform.ts';
import { failureSentence } from '../frame/reports.ts';
import { CancelButton } from './CancelButton.tsx';
import { ExportRow } from './ExportRow.tsx';
import { moveExport } from './startExport.ts';
import { roughly } from './timeLeft.ts';

interface WaitingExportsProps {
  project: RecentProject;
  waiting: readonly RenderEntry[];
  /** Seconds, by export. */
  startsIn: Record<string, number>;
}

/**
 * Joined ids compare by value, so fresh entry objects in the same order do not count as an answer.
 */
const orderOf = (entries: readonly RenderEntry[]) => entries.map(({ jobId }) => jobId).join(' ');

/** Rows that change places by dragging, or with Alt and the arrow keys. */
export function WaitingExports({ project, waiting, startsIn }: WaitingExportsProps) {
  /** The order asked for, shown until the line answers with another one. */
  const [held, setHeld] = useState<{ from: string; rows: RenderEntry[] }>();
  const list = useRef<HTMLUListElement>(null);
  // Let go of for good: the line may come back to the order that it had.
  const isAnswered = held !== undefined && held.from !== orderOf(waiting);
  // Setting state while rendering makes React render again at once; `held` is then undefined, so
  // this cannot loop.
  if (isAnswered) setHeld(undefined);
  const rows = held && !isAnswered ? held.rows : waiting;
  if (rows.length === 0) return null;

  // `to` is an index into the rows on show; one past either end finds no row and does nothing.
  // With rows a, b, c, moving a to 2 gives b, c, a.
  async function move(entry: RenderEntry, to: number) {
    const displaced = rows[to];
    if (!displaced || displaced === entry) return;
    const others = rows.filter((row) => row !== entry);
    setHeld({ from: orderOf(waiting), rows: [...others.slice(0, to), entry, ...others.slice(to)] });
    // `place` counts from 1 over the waiting exports of all projects, so a row's index here will
    // not do. Taking the spot of a row at place 5 sends 4.
    await ask(entry, (displaced.place ?? 1) - 1);
  }
  // Catches its own failure, so callers need not. The button that makes a row next calls it
  // directly, without holding an order.
  async function ask({ jobId }: RenderEntry, toIndex: number) {
    try {
      await moveExport(jobId, toIndex);
    } catch (failure) {
      setHeld(undefined);
      noticeChannel('share').showNotice(failureSentence(failure), 'error');
    }
  }
  function moveByKey(event: KeyboardEvent<HTMLElement>, entry: RenderEntry) {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!event.altKey || step === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    // Moving a row in the DOM can cost it the focus, so it is given back once the request has
    // settled, and Alt with an arrow can be pressed again.
    void move(entry, rows.indexOf(entry) + step).then(() =>
      list.current?.querySelector<HTMLElement>(`[data-job="${entry.jobId}"]`)?.focus(),
    );
  }

  return (
    <ul ref={list} data-export-line aria-label={`This project's exports waiting on this ${systemWords.computer}`}>
      {rows.map((entry) => {
        const { jobId, label, place = 1 } = entry;
        const seconds = startsIn[jobId];
        return (
          <ExportRow
            key={jobId}
            project={project}
            state="waiting"
            data-drag-row
            data-job={jobId}
            tabIndex={0}
            aria-label={`${label}, ${place === 1 ? 'next' : `number ${place} in the line`}`}
            aria-description="Draggable export"
            className="touch-none data-dragging:relative data-dragging:z-1 data-dragging:bg-ground"
            onKeyDown={(event) => moveByKey(event, entry)}
            onPointerDown={(press) => {
              // A press on one of the row's buttons has to stay a click, not begin a drag.
              if (!(press.target as Element).closest('button')) dragAlong(press, 'y', (to) => void move(entry, to));
            }}
            title={label}
            words={seconds === undefined ? 'Waiting' : `Starts ${roughly(seconds)}`}
            controls={
              <>
                {place > 1 && (
                  <IconButton label={`Make ${label} next`} size="tool" onClick={() => void ask(entry, 0)}>
                    <Icon name="arrowUp" size={14} />
                  </IconButton>
                )}
                <CancelButton entry={entry} />
              </>
            }
          />
        );
      })}
    </ul>
  );
}
