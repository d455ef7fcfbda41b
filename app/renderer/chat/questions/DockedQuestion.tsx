import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { answerWords } from '@vantora/studio-contracts/runs/answerWords.ts';
import type { Answers, QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import { useEffect } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { withoutMarks } from '../../composer/references/promptReference.ts';
import { sendChatRequest } from '../../composer/send/sendRequest.ts';
import { DockCard } from '../dock/DockCard.tsx';
import { useLatestRun } from '../dock/useLatestRun.ts';
import { useAskingRun } from '../../runs/projectRuns.ts';
import { useRuns } from '../../runs/runList.ts';
import { QuestionStep } from './QuestionStep.tsx';
import { forgetProgress, useQuestionForm } from './useQuestionForm.ts';

/** What an agent of the project asks, one form at a time. */
export function DockedQuestion() {
  const job = useRuns(({ runs }) => [...runs.values()].find(({ question }) => question));
  const unwaited = useLatestRun(({ asyncQuestion }) => asyncQuestion !== undefined);
  const open = useRuns(useShallow(({ runs }) => [...runs.values()].filter(({ question }) => question).map(keyOf)));

  // A question that is over takes what was typed for it along.
  useEffect(() => {
    const ids = [...useRuns.getState().runs.values()].map(({ id }) => `${id}:`);
    forgetProgress((key) => !open.includes(key) && ids.some((id) => key.startsWith(id)));
  }, [open]);

  if (job) return <JobQuestion key={keyOf(job)} job={job} />;
  return unwaited && <SteeredQuestion key={unwaited.id} job={unwaited} />;
}

const keyOf = ({ id, question }: AgentJob) => `${id}:${question?.id}`;

/** The approval of a brand kit, on that kit's own page. */
export function KitApprovalCard({ kitId }: { kitId: string }) {
  // No chat is open there to keep its list true.
  const job = useAskingRun(({ kitIds = [] }) => kitIds.includes(kitId));
  return job && <JobQuestion key={keyOf(job)} job={job} />;
}

function JobQuestion({ job }: { job: AgentJob }) {
  const { id, items } = job.question!;
  return (
    <QuestionCard formKey={keyOf(job)} items={items} send={(answers) => desktop.agent.answer(job.id, id, answers)} />
  );
}

/** An agent that asks and works on gets its answer as a correction. The chat shows those, so no secret goes that way. */
function SteeredQuestion({ job }: { job: AgentJob }) {
  const items = job.asyncQuestion!.items.filter(({ secret }) => !secret);
  async function send(answers: Answers) {
    const words = withoutMarks(answerWords(items, answers));
    if ((await desktop.agent.steer(job.id, words)) === null) {
      await sendChatRequest({ project: job.projectPath, words, more: { behind: job.id } });
    }
    return true;
  }
  const asked = withoutMarks(`${items[0]?.question.trim()}\n`);
  if (job.steers?.some((words) => words.startsWith(asked))) return null;
  return <QuestionCard key={asked} formKey={`steer:${job.id}:${asked}`} items={items} send={send} />;
}

interface QuestionCardProps {
  formKey: string;
  items: readonly QuestionItem[];
  send: (answers: Answers) => Promise<boolean>;
}

function QuestionCard({ formKey, items, send }: QuestionCardProps) {
  const form = useQuestionForm(formKey, items, (answers) => {
    focusComposer();
    return send(answers);
  });
  return (
    form && (
      <DockCard
        aria-label="Question"
        className="max-h-[54vh] overflow-y-auto"
        data-docked-question
        data-tray-claim={form.item.stepGroups ? '' : undefined}
      >
        <QuestionStep key={form.step.at} form={form} />
      </DockCard>
    )
  );
}
