/*
 * Shows the reply of a finished run beside the thing it was about. The prompt store lists the runs
 * whose answers are awaited, and the run list supplies their text once they are no longer live.
 * The newest match is shown, folded to a few lines at first. Closing it, asking again or turning
 * to something else puts the answer away in the prompt store.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { ReplyText } from '../../chat/reply/ReplyText.tsx';
import { splitFollowUps } from '../../chat/reply/replyTokens.ts';
import { ChatPlaceContext } from '../../composer/prompt/ReplyContext.ts';
import { thingsOf, type ChosenThing } from '../../composer/staged/chosenThing.ts';
import { selectorsOfRun } from '../../composer/staged/runOnThing.ts';
import { useProject } from '../../frame/project/projectSession.ts';
import { useRuns } from '../../runs/runList.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import { useThingBoxes } from '../useThingBoxes.ts';
import { BesideBox } from './BesideBox.tsx';
import { promptToEdit, putAnswerAway, useStagePrompt } from './stagePrompt.ts';

/**
 * The failure's text steps in only where `message` is undefined; an empty message stays empty.
 * Follow-ups are split off, so they neither show nor count as words.
 */
const wordsOf = ({ failure, message = failure?.message ?? '' }: AgentJob) => splitFollowUps(message).answer.trim();

interface StageAnswerProps {
  thing: ChosenThing;
  scale: number;
}

/** What an agent has answered about the chosen thing, where it was asked. */
export function StageAnswer({ scale, thing }: StageAnswerProps) {
  const awaited = useStagePrompt((state) => state.awaited);
  const selectors = thingsOf(thing).map(({ selector }) => selector);
  // A Map keeps the order of insertion, so `findLast` takes the matching run added last. One
  // shared selector is enough: a run about two things also answers when only one of them is
  // chosen. Runs without words are passed over, which lets an earlier answer show.
  const job = useRuns(({ runs }) =>
    [...runs.values()].findLast(
      (run) =>
        awaited.includes(run.id) &&
        !isLive(run) &&
        selectorsOfRun(run).some((selector) => selectors.includes(selector)) &&
        wordsOf(run) !== '',
    ),
  );
  // Keyed by the run, so another answer starts folded and is measured afresh.
  return job ? <Answer key={job.id} job={job} selectors={selectors} scale={scale} /> : null;
}

function Answer({ job, scale, selectors }: { job: AgentJob; selectors: string[]; scale: number }) {
  const { id: filmId, player } = useFilm();
  const project = useProject();
  const fileAddress = useFileAddress(filmId);
  // Stays empty while no project is open. It must stand above the early return below, as hooks
  // have to run in the same order on each render.
  const place = useMemo(() => project && { project, fileAddress, onSeek: player.seek }, [fileAddress, player, project]);
  const boxes = useThingBoxes(selectors);
  const things = useMemo(() => Object.values(boxes), [boxes]);
  const text = useRef<HTMLDivElement>(null);
  const [isWhole, setWhole] = useState(false);
  const [isCut, setCut] = useState(false);
  // Runs before the browser paints, so the More button does not pop in a moment later.
  useLayoutEffect(() => {
    const { clientHeight = 0, scrollHeight = 0 } = text.current ?? {};
    // Measured only while folded, where the height is capped at 63 pixels: a text 100 high is cut,
    // one 64 high is not. Unfolded, the cap is another and would say nothing about the folded
    // text.
    if (!isWhole) setCut(scrollHeight > clientHeight + 1);
  }, [isWhole, job]);
  // Unmounting makes the same call for the same run, so putting an answer away twice must do no
  // harm.
  const away = () => putAnswerAway(job.id);
  // Whoever has turned to something else has read it.
  useEffect(() => () => putAnswerAway(job.id), [job.id]);
  if (!place) return null;
  // Any other end, not just a failure, gets the colour of failed things.
  const isDone = jobState(job) === 'done';
  return (
    <BesideBox
      readOnly
      label="Answer"
      closes="Dismiss this answer"
      scale={scale}
      things={things}
      onClose={away}
      head={
        <span className="flex min-w-0 flex-1 items-center gap-1.5 text-ink-2">
          <Icon name="terminal" size={13} />
          <span className="truncate">{job.ask || job.instruction}</span>
        </span>
      }
    >
      {() => (
        <div data-agent-answer-bubble className="px-1.5 pb-1">
          <div
            ref={text}
            className={`${isWhole ? 'max-h-[220px] overflow-y-auto' : 'max-h-[63px] overflow-hidden'} ${isDone ? '' : 'text-failed'}`}
          >
            <ChatPlaceContext value={place}>
              <ReplyText text={wordsOf(job)} />
            </ChatPlaceContext>
          </div>
          <div className="-mx-1 flex justify-end gap-1 pt-1">
            {(isCut || isWhole) && (
              <Button size="tool" className="mr-auto" onClick={() => setWhole(!isWhole)}>
                {isWhole ? 'Less' : 'More'}
              </Button>
            )}
            <Button
              size="tool"
              onClick={() => {
                away();
                promptToEdit();
              }}
            >
              Ask again
            </Button>
          </div>
        </div>
      )}
    </BesideBox>
  );
}
