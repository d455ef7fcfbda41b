/*
 * Stacks the cards that wait for the person under the conversation, and defines two of them:
 * requests that need leave to begin, and a question that ran out of time. Both read the runs store
 * and return nothing when no run fits. Their presses go to the desktop or send a message and do
 * not edit the store here, so a card leaves once the runs themselves have changed.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { sendOrTell } from '../../composer/send/sendRequest.ts';
import { chatHost } from '../../frame/hosts/hosts.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { ZibboAsk } from '../guide/ZibboAsk.tsx';
import { OfferCards } from '../offers/OfferCards.tsx';
import { DockedQuestion } from '../questions/DockedQuestion.tsx';
import { ReferenceConversation } from '../reference/ReferenceConversation.tsx';
import { useRuns } from '../../runs/runList.ts';
import { AgentCard } from './AgentCard.tsx';
import { ComputerCards } from './ComputerCards.tsx';
import { DockCard } from './DockCard.tsx';
import { keepFocus } from './keepFocus.ts';
import { useLatestRun } from './useLatestRun.ts';

/** What stands under the conversation because it waits for the person; the most pressing is nearest to their words. */
export function ChatExtras({ project }: { project: Folder }) {
  // The outer box has a single child, so reversing it affects scrolling and not the order of the
  // cards. They stand as written, which puts AgentCard lowest, nearest to the composer.
  return (
    // Reversed, so that where there is too much it is the end that stays in view.
    <div className="flex max-h-[56vh] flex-col-reverse overflow-y-auto overscroll-contain">
      <div ref={keepFocus} data-card-dock className="flex flex-none flex-col">
        <ReferenceConversation />
        <ZibboAsk project={project} />
        <ComputerCards />
        {'StoryboardCard' in chatHost && <chatHost.StoryboardCard project={project} />}
        <OfferCards />
        <WaitingRequests />
        <ExpiredQuestionCard />
        <DockedQuestion />
        <AgentCard project={project} />
      </div>
    </div>
  );
}

/** What other programs have asked for begins only on the person's word. */
function WaitingRequests() {
  // The selector builds a new array on each call. useShallow compares the members, so a change to
  // some other run does not count as a change here; without it, each call would look like new
  // data.
  const waiting = useRuns(useShallow(({ runs }) => [...runs.values()].filter((job) => jobState(job) === 'waiting')));
  if (waiting.length === 0) return null;
  // Serves one job as well as the whole list. The calls all start at once, so a failure does not
  // hold back the others, and Promise.all reports only the first failure: if two of three fail,
  // one notice appears. The catch also lets the buttons drop the promise with void.
  const decide = (jobs: readonly AgentJob[], act: (id: string) => Promise<boolean>) =>
    Promise.all(jobs.map(({ id }) => act(id))).catch((failure: unknown) =>
      noticeChannel('agent').showNotice(failureSentence(failure), 'error'),
    );
  return (
    <DockCard aria-label="Waiting requests" data-tray-claim>
      {waiting.map((job) => (
        <div key={job.id} className="flex flex-col gap-1.5">
          <h3 className="font-strong">{job.from ?? 'Another app'} asks for this</h3>
          <p className="max-h-24 overflow-y-auto break-words whitespace-pre-wrap text-ink-2 select-text">
            {job.ask || job.instruction}
          </p>
          <div className="flex gap-1">
            <Button kind="solid" size="tool" onClick={() => void decide([job], desktop.agent.promote)}>
              Let it run
            </Button>
            <Button size="tool" onClick={() => void decide([job], desktop.agent.unqueue)}>
              Decline
            </Button>
          </div>
        </div>
      ))}
      {waiting.length > 1 && (
        <TextButton className="self-start text-tool" onClick={() => void decide(waiting, desktop.agent.unqueue)}>
          Decline all {waiting.length}
        </TextButton>
      )}
    </DockCard>
  );
}

function ExpiredQuestionCard() {
  // The predicate asks for undefined by name, as only the presence of an expired question matters.
  const job = useLatestRun(({ expiredQuestion }) => expiredQuestion !== undefined);
  // Looks through the runs of all projects. The selector gives a plain boolean, so the card draws
  // again only when the answer flips.
  const hasOpenQuestion = useRuns(({ runs }) => [...runs.values()].some(({ question }) => question));
  const [asking, setAsking] = useState(false);
  // An open question goes before an expired one, so the two are not shown together. This return
  // must stay below the hooks, which React needs to run in the same order on each render.
  if (!job || hasOpenQuestion) return null;
  // The expired question is not revived: an ordinary message asks for it again, in the project of
  // the run that had it. The button stays busy while the message is on its way.
  async function askAgain(project: Folder) {
    setAsking(true);
    await sendOrTell({ project, words: 'Please ask me that question again.' });
    setAsking(false);
  }
  return (
    <DockCard aria-label="Expired question from the agent" data-expired-question-card>
      <h3 className="font-strong">This card expired</h3>
      <p className="break-words empty:hidden">{job.expiredQuestion!.items[0]?.question}</p>
      <p className="text-tool text-ink-2">It was not answered in time, so nothing was made or charged for it.</p>
      <Button
        kind="line"
        size="tool"
        className="self-start"
        busy={asking}
        onClick={() => void askAgain(job.projectPath)}
      >
        Ask again
      </Button>
    </DockCard>
  );
}
