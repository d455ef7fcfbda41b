/*
 * Lets the person correct a run that is at work, from a box beside the things it works on. The
 * words are kept in the project's draft store under the run's id. Sending first tries to reach the
 * run itself and falls back to a new request if that comes too late. Both ways end by emptying the
 * draft and closing the prompt.
 */
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { hasWords } from '../../composer/references/wordsAndTools.ts';
import { correctRun } from '../../composer/send/correctRun.ts';
import { sendChatRequest } from '../../composer/send/sendRequest.ts';
import { SmallComposer } from '../../composer/SmallComposer.tsx';
import { selectorsOfRun } from '../../composer/staged/runOnThing.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import { useThingBoxes } from '../useThingBoxes.ts';
import { BesideBox } from './BesideBox.tsx';
import { promptDraftsOf, closePrompt, keepPromptDraft } from './stagePrompt.ts';

/** Words to an agent that is at work on a thing of the picture. */
export function SteerPrompt({ job, scale }: { job: AgentJob; scale: number }) {
  const { id, instruction, mark, moment, projectPath: project, target } = job;
  // Edit prompts keep their drafts in the same store under selectors or 'several'; the prefix sets
  // the words for a run apart from those.
  const about = `steer ${id}`;
  const words = useStore(promptDraftsOf(project), ({ texts }) => texts.find(([one]) => one === about)?.[1] ?? '');
  const boxes = useThingBoxes(selectorsOfRun(job));
  const things = useMemo(() => Object.values(boxes), [boxes]);
  const [error, setError] = useState<string>();
  // A run without an element as its target still needs a name, for the labels here and for the row
  // of a follow-up request.
  const name = target?.kind === 'element' ? target.label : 'this run';
  const title = job.ask || instruction;

  // The draft is emptied only after one of the two ways has succeeded. A failure leaves the words
  // and the box where they are, so they can be sent again.
  async function send() {
    try {
      if (!(await correctRun(project, id, words))) {
        // It has finished meanwhile: the words are a request of their own, about the same thing.
        const row = { id: crypto.randomUUID(), label: name, instruction: '', target, wordless: true as const };
        // Moment 0 is a real time, so the test is for undefined and not for truth. A mark of kind
        // 'none' is left out entirely.
        const shown = { ...(moment !== undefined && { moment }), ...(mark && mark.kind !== 'none' && { mark }) };
        // Without a target the request goes out with no rows. `behind` names the finished run that
        // this one follows.
        await sendChatRequest({ project, words, rows: target ? [{ ...row, ...shown }] : [], more: { behind: id } });
      }
      track('inline_sent:steer');
      keepPromptDraft(project, about, '');
      closePrompt();
    } catch (failure) {
      // Shown under the field until the next change of the text.
      setError(failureSentence(failure));
    }
  }

  return (
    <BesideBox
      label={`Steer ${name}`}
      scale={scale}
      things={things}
      onClose={closePrompt}
      closes="Stop steering this run"
      head={
        <span className="flex min-w-0 flex-1 items-center gap-2">
          <LiveDiamond />
          <span className="flex-none text-accent-ink">Steer</span>
          <span title={title} className="truncate text-ink-2">
            {title}
          </span>
        </span>
      }
    >
      {(leave) => (
        <SmallComposer
          autoFocus
          label={`Instruction for ${name}`}
          placeholder="Say what it should do otherwise"
          value={words}
          onChange={(next) => {
            keepPromptDraft(project, about, next);
            setError(undefined);
          }}
          onKeyDown={(event) => {
            if (event.key !== 'Escape') return false;
            // Escape is used up here, so that handlers further up do not act on it as well.
            event.stopPropagation();
            closePrompt();
            leave();
            return true;
          }}
          action="Steer"
          canSend={hasWords(words)}
          onSend={() => void send()}
        >
          {error && (
            <p role="alert" className="px-1.5 pb-1.5 text-failed">
              {error}
            </p>
          )}
        </SmallComposer>
      )}
    </BesideBox>
  );
}
