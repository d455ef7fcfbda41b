/*
 * Draws one request in the chat: its words, files, pictures, marks and references. Much of the
 * work is to show each thing once, so attachments already named in the words, in a sent row or in
 * a comment's card are taken out of the tiles. Requests with `sent` list their rows through
 * SentLine; those without show a single frame, or MarksFrames when several things were marked. The
 * bubble shares the hovered and open comment with the comment store, which lights both sides
 * together.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { SentRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { memo, useState } from 'react';
import { useComments } from '../../composer/comments/commentThreads.ts';
import { stillAddress } from '../../composer/comments/pointedStill.ts';
import { marksOfRow, stillMark } from '../../composer/comments/StillMarks.tsx';
import { copyPrompt } from '../../composer/prompt/promptClipboard.ts';
import { referencesOf } from '../../composer/references/promptReference.ts';
import { StagedLine } from '../../composer/staged/StagedLine.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { canView } from '../../media/fileTypes.ts';
import { showFile } from '../../composer/showFile.ts';
import { MediaTiles } from '../files/MediaTiles.tsx';
import { RangeChip } from '../preview/RangeChip.tsx';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { useFollowedRun } from '../../runs/followedRun.ts';
import { showComment } from '../reviews/OwnComments.tsx';
import { bubbleLook } from './bubbleLook.ts';
import { MomentRows, SentReferences } from './SentThings.tsx';
import { RequestFrame } from './RequestFrame.tsx';
import { SentWords } from './SentWords.tsx';
import { splitFileMentions } from './sentParts.ts';

interface RequestBubbleProps {
  /**
   * The memo below compares only id, ask, status and project path of the job. A change to another
   * field, such as its attachments, does not by itself draw the bubble again.
   */
  job: AgentJob;
  /**
   * Undefined leaves out the Edit button. The memo notices only whether there is a callback, so
   * one that replaces another may not reach the button; it must not rely on values that change
   * between drawings.
   */
  onEdit: (() => void) | undefined;
}

/** What the person asked for. It is lit while one of its comments is pointed at elsewhere, and the other way round. */
export const RequestBubble = memo(
  function RequestBubble({ job, onEdit }: RequestBubbleProps) {
    const { ask, attachments = [], from, instruction, moment, number, sent, still, target, threadIds = [] } = job;
    // The selector answers a plain boolean, so pointing at some other comment does not draw this
    // bubble again.
    const isHot = useComments(({ hovered, open }) => threadIds.some((id) => id === hovered || id === open));
    const isFollowed = useFollowedRun((followed) => followed.number === number);
    const film = useFilm();
    // With `sent` its words count even when empty; the instruction does not step in for them. Only
    // a request without `sent` falls back to `ask` and then to the instruction.
    const words = sent ? sent.words : (ask ?? instruction);
    // Paths that already stand in the words or in a row. Rows without a file or still add
    // undefined, which matches no attachment's path.
    const named = [
      ...referencesOf(words, 'file').map(({ path }) => path),
      ...(sent?.rows ?? []).flatMap((row) => [row.file?.path, row.still?.path]),
    ];
    const mentions = splitFileMentions(
      words,
      attachments.map(({ name = '' }) => name),
    );
    // Mentions carry a name and no path, so two attachments of the same name are both left out of
    // the tiles once that name is mentioned.
    const isMentioned = (name?: string) => mentions.some((piece) => 'file' in piece && piece.file === name);
    // The still of a comment stands in that comment's own card.
    const files = attachments.filter(
      ({ kind, name, path }) =>
        isFile(kind, path) && !stillAddress(film.id, path) && !named.includes(path) && !isMentioned(name),
    );
    // Two gestures or more need numbered frames. With one or none, the request's own still is
    // enough and is drawn without marks.
    const hasMarks = !sent && (job.gestures?.length ?? 0) > 1;
    // Only with a single comment can the whole bubble stand for it, since with two a press could
    // not tell which is meant. Presses on a button or link inside are left to that control, and
    // leaving the bubble clears the hovered comment only while the bubble is lit.
    const isAlone = threadIds.length === 1;
    return (
      <div
        className="group/ask flex items-end justify-end gap-0.5"
        data-request-number={number}
        data-status={jobState(job)}
      >
        <span
          data-ask-actions
          className="flex flex-none opacity-0 transition-opacity group-hover/ask:opacity-100 focus-within:opacity-100"
        >
          {words.trim() && (
            <IconButton size="tool" label="Copy" onClick={() => void copyPrompt(words)}>
              <Icon name="copy" size={14} />
            </IconButton>
          )}
          {onEdit && (
            <IconButton size="tool" label="Edit" onClick={onEdit}>
              <Icon name="edit" size={14} />
            </IconButton>
          )}
        </span>
        <div
          data-hot={isHot || undefined}
          data-followed={isFollowed || undefined}
          onPointerEnter={() => isAlone && useComments.setState({ hovered: threadIds[0]! })}
          onPointerLeave={() => isAlone && isHot && useComments.setState({ hovered: null })}
          className={`${bubbleLook} flex flex-col gap-1.5 inset-ring-accent-line data-followed:inset-ring data-hot:inset-ring ${isAlone ? 'cursor-pointer' : ''}`}
          onClick={({ target: pressed }) =>
            isAlone && !(pressed as Element).closest('button, a') && showComment(film, threadIds[0]!)
          }
        >
          {hasMarks ? (
            <MarksFrames job={job} />
          ) : (
            !sent && still && <RequestFrame still={still} moment={moment} marks={[]} />
          )}
          {files.length > 0 && (
            <div className="w-52 max-w-full pt-1">
              <MediaTiles files={files.map(({ name, path }) => ({ path, label: name }))} />
            </div>
          )}
          <SentReferences items={referencesOf(words, 'catalog')} />
          {from && <p className="text-tool text-ink-3">From {from}</p>}
          {sent?.rows.map((row, place) => (
            <SentLine key={place} row={row} />
          ))}
          {words.trim() && <SentWords text={words} files={attachments} />}
          <MomentRows rows={referencesOf(words, 'moment').map((one) => ({ moment: one }))} />
          {!sent?.rows.length && !hasMarks && (target || (moment !== undefined && !still)) && <TargetChips job={job} />}
        </div>
      </div>
    );
  },
  // A request is what it was, whatever the agent goes on to say. While it waits, comments join it and are reworded.
  ({ job: before, onEdit: could }, { job, onEdit }) =>
    before.id === job.id &&
    before.ask === job.ask &&
    before.status === job.status &&
    before.projectPath === job.projectPath &&
    !could === !onEdit,
);

/** Folders, other films and items of the catalogue stand among the words. */
const isFile = (kind: string, path: string) =>
  !path.startsWith('reference:') && (canView(path) || kind === 'file' || kind === 'other' || kind === 'font');

/** A request that came without lines of its own: one frame for each moment at which something was marked. */
function MarksFrames({ job: { gestures = [], moment } }: { job: AgentJob }) {
  // Read once for each drawing, without a subscription: a later change of the film's size does not
  // by itself move the marks.
  const { size } = useFilm().player.store.getState();
  // Numbers are given before the grouping, so they run through the whole request. Gestures at 2, 5
  // and 2 seconds become 1, 2 and 3: the first frame then holds 1 and 3, the second holds 2. A
  // gesture without a moment takes that of the job.
  const marked = gestures.map((gesture, place) => ({
    ...gesture,
    number: place + 1,
    moment: gesture.moment ?? moment,
  }));
  // A Set keeps the order in which moments first occur, not their order in time. Only equal
  // numbers share a frame, and gestures with no moment at all form one group.
  return [...new Set(marked.map((one) => one.moment))].map((time) => {
    const together = marked.filter((one) => one.moment === time);
    // The last still of the group carries the marks of all its gestures. A group without one shows
    // its labels alone.
    const { still } = together.findLast((one) => one.still) ?? {};
    return (
      <div key={time ?? 'none'} data-marks-frame className="flex flex-col gap-1">
        {still && (
          <RequestFrame
            still={still}
            moment={time}
            marks={together.flatMap(({ mark, number }) => stillMark(number, mark, size))}
          />
        )}
        {together.map(({ label, number }) => (
          <p key={number} className="truncate text-tool">
            <b className="figures pr-1.5 text-accent-ink">{number}</b>
            {label}
          </p>
        ))}
      </div>
    );
  });
}

/** A press shows its file, or its picture large. */
function SentLine({ row }: { row: SentRow }) {
  const { size } = useFilm().player.store.getState();
  const { project } = useChatPlace();
  const [open, setOpen] = useState(false);
  const { file, moment, still } = row;
  const look = 'flex min-w-0 items-center gap-2 rounded-clip text-left';
  // With neither a still nor a file that can be viewed, a press would have nothing to show, so the
  // row is no button. Past this point a row without a still surely has a file, on which the press
  // below relies. A row with both opens its still.
  if (!still && !(file && canView(file.path))) {
    return (
      <div className={look}>
        <StagedLine row={row} />
      </div>
    );
  }
  return (
    <>
      <button
        type="button"
        aria-expanded={still && open}
        className={look}
        onClick={() => (still ? setOpen(!open) : void showFile(project.path, { path: file!.path, label: file!.name }))}
      >
        <StagedLine row={row} />
      </button>
      {open && still && <RequestFrame still={still} moment={moment} marks={marksOfRow(row, size)} />}
    </>
  );
}

/**
 * Several elements become one chip with their labels joined by commas. A target of another kind
 * has no name chip, and when there is no range either, the empty paragraph is hidden.
 */
function TargetChips({ job: { moment, still, target } }: { job: AgentJob }) {
  const name =
    target?.kind === 'element'
      ? target.label
      : target?.kind === 'elements' && target.items.map(({ label }) => label).join(', ');
  // A target with an end brings its own range. Otherwise a moment becomes a range without length,
  // so 4 gives 4 to 4, but only when there is no still, whose frame already tells the time.
  const span = target && 'end' in target ? target : moment !== undefined && !still && { start: moment, end: moment };
  return (
    <p className="flex flex-wrap items-center gap-1 empty:hidden">
      {name && <span className="truncate rounded-[5px] bg-chosen px-1 text-tool font-medium">{name}</span>}
      {span && <RangeChip start={span.start} end={span.end} />}
    </p>
  );
}
