/*
 * Draws one step of a run's feed as a line that can open to show its calls or the pictures it
 * looked at. FeedStep wraps StepLine in a comparison that skips redrawing once a step has its
 * final duration and its words, number of calls and isLive are unchanged; a step without a
 * duration is drawn every time. Whether the line is open is kept outside, by useRunLineOpen under
 * the step's key. Opened, it leads to LookImages for a look that did not fail, and to CallList
 * with a CallRow for each call otherwise.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { RunStep } from '@vantora/kit/pieces/RunStep.tsx';
import { Fragment, memo, useState } from 'react';
import { ImagePreviewTile } from '../files/MediaTiles.tsx';
import { ToolFileLink } from '../files/ToolFileLink.tsx';
import { unfold } from '../list/reveal.ts';
import { callKind, callSubject, type Call, type CallKind } from '../model/callWords.ts';
import { tookWords } from '../../runs/durationWords.ts';
import { countOf } from '../model/fileEditWords.ts';
import { fileName } from '../../media/fileWords.ts';
import type { FeedItem } from '../model/runFeed.ts';
import { RunClock } from '../../runs/RunClock.tsx';
import { useRunLineOpen } from './RunContext.ts';

type Step = Extract<FeedItem, { kind: 'step' }>;

/**
 * So many calls show at first in an opened step; the earlier ones wait behind a button.
 */
const latestCalls = 8;

/**
 * Commands and checks have no icon here, and CallRow tests for both before it looks one up. The
 * type makes a new kind of call ask for its icon.
 */
const callIcons: Record<Exclude<CallKind, 'check' | 'command'>, IconName> = {
  read: 'file',
  look: 'image',
  search: 'search',
  write: 'edit',
  edit: 'edit',
  web: 'globe',
  other: 'code',
};

/** Every event brings the whole log anew, and a long run has hundreds of steps that are over. */
export const FeedStep = memo(
  StepLine,
  ({ isLive, step: before }, { isLive: isStill, step }) =>
    isLive === isStill &&
    step.took !== undefined &&
    before.took === step.took &&
    before.words === step.words &&
    before.calls.length === step.calls.length,
);

/** One step on the thread. Its calls, the pictures that were looked at and what a failed command printed open below it. */
function StepLine({ isLive, step }: { step: Step; isLive: boolean }) {
  const { calls, key, startedAt, state, thoughts, took, words } = step;
  // The id ties the button to the list it opens, through aria-controls.
  const { listId, open, toggle } = useRunLineOpen(key);
  // The first call decides for the whole step, so a step must have at least one. A look that
  // failed opens as a call list, where the printed output can be read.
  const isLook = callKind(calls[0]!) === 'look' && state !== 'failed';
  // A single call opens only if there is more to show than the line itself: a command, output, a
  // file or a thought. Otherwise the words stay plain text without a button.
  const opens =
    calls.length > 1 || calls.some((call) => call.kind === 'command' || call.output || call.file || thoughts[call.id]);
  // A call that a stopped run never ended does not go on.
  const time = took === undefined ? isLive && <RunClock since={startedAt} /> : tookWords(took);
  // A step still marked as now in a run that is no longer live is drawn as done, and gets no
  // clock, so a stopped run does not seem to be working.
  return (
    <>
      <RunStep state={state === 'now' && !isLive ? 'done' : state} time={time}>
        {opens ? (
          <button
            type="button"
            {...{ [isLook ? 'data-run-look' : 'data-run-phase']: '' }}
            aria-expanded={open}
            aria-controls={listId}
            title={words}
            onClick={({ currentTarget }) => unfold(currentTarget, toggle)}
            className="group flex max-w-full items-center gap-1 rounded-clip text-left -outline-offset-2! hover:text-ink"
          >
            <span className="truncate">{words}</span>
            <Icon
              name={open ? 'chevronDown' : 'chevronRight'}
              size={12}
              className={`flex-none text-ink-3 ${open ? '' : 'opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100'}`}
            />
          </button>
        ) : (
          <span title={words}>{words}</span>
        )}
      </RunStep>
      {open && (
        <li id={listId} className="pb-1.5">
          {isLook ? <LookImages calls={calls} /> : <CallList step={step} />}
        </li>
      )}
    </>
  );
}

function LookImages({ calls }: { calls: readonly Call[] }) {
  // Leaves out calls that have not ended, since their picture may not be there yet. The file is
  // preferred, the target stands in for it.
  const paths = calls.flatMap((call) =>
    call.kind === 'step' && call.endedAt !== undefined ? (call.file ?? call.target) : [],
  );
  // A picture looked at twice appears once, at its first place. The whole set goes to every tile,
  // and the path can serve as key because it is unique now.
  const files = [...new Set(paths)].map((path) => ({ path }));
  return (
    <div data-look-images className="grid grid-cols-2 gap-2">
      {files.map((file) => (
        <figure key={file.path} className="min-w-0">
          <ImagePreviewTile file={file} set={files} />
          <figcaption className="truncate pt-0.5 text-micro text-ink-2">{fileName(file.path)}</figcaption>
        </figure>
      ))}
    </div>
  );
}

function CallList({ step: { calls, thoughts } }: { step: Step }) {
  const [all, setAll] = useState(false);
  // Of 20 calls, 12 are held back and the last 8 shown; with 8 or fewer it is 0 and the button is
  // gone. As calls come in, the last 8 move along, until somebody asks for all of them.
  const earlier = all ? 0 : Math.max(0, calls.length - latestCalls);
  // With no commands the attribute below is left off instead of being set to 0.
  const commands = calls.filter(({ kind }) => kind === 'command').length;
  // The button only opens: once all calls are shown it disappears, and nothing here sets it back.
  // A thought stands right before the call it is filed under, without its bold marks in the text,
  // though its title keeps them.
  return (
    <ul
      data-phase-items
      data-command-run={commands || undefined}
      className="flex flex-col gap-0.5 rounded-control bg-sunk px-2.5 py-1.5 text-micro text-ink-2 select-text"
    >
      {earlier > 0 && (
        <li>
          <button
            type="button"
            data-phase-earlier={earlier}
            aria-expanded={false}
            onClick={() => setAll(true)}
            className="rounded-clip text-ink-3 hover:text-ink"
          >
            Show {countOf(earlier, 'earlier call')}
          </button>
        </li>
      )}
      {calls.slice(earlier).map((call) => (
        <Fragment key={call.id}>
          {thoughts[call.id] && (
            <li title={thoughts[call.id]} className="line-clamp-3 text-ink-3">
              {thoughts[call.id]!.replaceAll('**', '')}
            </li>
          )}
          <CallRow call={call} />
        </Fragment>
      ))}
    </ul>
  );
}

function CallRow({ call }: { call: Call }) {
  const { blocked, endedAt, output, startedAt } = call;
  // A command reads like a line in a terminal, "$ ls" for ls. Other calls give their file, else
  // their subject, and if that is empty the row falls back to the call's name.
  const text = call.kind === 'command' ? `$ ${call.command}` : (call.file ?? callSubject(call));
  const kind = callKind(call);
  // Only a step call with a file becomes a link. The duration appears once the call has ended, and
  // output is drawn as an error, in a box that scrolls so that a long one does not push the list
  // away.
  return (
    <li data-work-call>
      <div className="flex gap-1.5">
        {kind !== 'command' && kind !== 'check' && (
          <Icon name={callIcons[kind]} size={12} className="mt-0.5 flex-none text-ink-3" />
        )}
        {call.kind === 'step' && call.file ? (
          <ToolFileLink path={call.file}>{text}</ToolFileLink>
        ) : (
          <span title={text} className={`truncate ${call.kind === 'command' ? 'font-mono' : ''}`}>
            {text || (call.kind === 'step' && call.name)}
          </span>
        )}
        {blocked && (
          <span title={blocked} className="text-failed">
            blocked
          </span>
        )}
        <span className="figures ml-auto flex-none text-ink-3">
          {endedAt !== undefined && tookWords(endedAt - startedAt)}
        </span>
      </div>
      {output && <pre className="max-h-32 overflow-auto py-1 font-mono whitespace-pre-wrap text-failed">{output}</pre>}
    </li>
  );
}
