/*
 * Draws what a run sent on its way: messages with their attachments, the answers given between
 * them, and pages it wrote. The parts share one rule, that a file should not be shown twice, so
 * the files named in the final answer are taken out of the messages, and RunPages leaves out
 * whatever messages, answer or timeline already show.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { Fragment } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { useFlag } from '../../frame/flags.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { PageCard } from '../files/PageCard.tsx';
import { entriesOf } from '../model/runChanges.ts';
import { runPages } from '../model/runPages.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { ReplyFiles } from '../reply/ReplyFiles.tsx';
import { ReplyText } from '../reply/ReplyText.tsx';
import { filesOfReply } from '../reply/replyTokens.ts';
import { AnsweredQuestions } from '../sent/AnsweredQuestions.tsx';

/** What the person has answered once the agent had sent so many messages. */
export function Answers({ after: count, job: { asked = [], messages = [] } }: { job: AgentJob; after: number }) {
  // An `after` beyond the last message is pulled back to it: with two messages, an answer marked 5
  // appears after the second rather than getting lost.
  return <AnsweredQuestions asked={asked.filter(({ after }) => Math.min(after, messages.length) === count)} />;
}

/** What the agent has shown on the way, each with the answers that followed it. A file that `answer` shows is left to it. */
export function AgentMessages({ answer = '', job }: { job: AgentJob; answer?: string }) {
  const { project } = useChatPlace();
  const { log, messages = [] } = job;
  if (messages.length === 0) return null;
  const shownLater = filesOfReply(answer, project.path);
  // The version is how often the log says the file was written. It stays undefined for a file
  // without a write entry or without recorded times.
  const versionOf = (path: ProjectPath) => entriesOf(log, 'write').find((write) => write.path === path)?.times?.length;
  return messages.map(({ text, attachments = [] }, place) => {
    const files = attachments
      .filter(({ path }) => !shownLater.includes(path))
      .map(({ name, path }) => ({ path, label: name, version: versionOf(path) }));
    return (
      <Fragment key={place}>
        <div data-agent-message className="flex flex-col gap-2 pb-1 empty:hidden">
          {text && <ReplyText text={text} />}
          {files.length > 0 && (
            <div data-agent-message-files>
              <ReplyFiles files={files} />
            </div>
          )}
        </div>
        <Answers job={job} after={place + 1} />
      </Fragment>
    );
  });
}

/** Pages that the run has written, and that neither a message nor its answer shows. */
export function RunPages({ answer, job }: { job: AgentJob; answer: string }) {
  const { project } = useChatPlace();
  const runsPages = useFlag('desktop-chat-html-pages');
  // An undoEntryId empties the list even if the run was only partly undone, as partlyUndone is not
  // asked here.
  const pages = runsPages && job.undoEntryId === undefined ? runPages(job) : [];
  // The selector builds a new array on each call; useShallow compares the paths inside, so the
  // component is not drawn again for an equal list.
  const scenes = useStudio(
    useShallow(({ elements }) =>
      pages.filter(({ path }) => elements.some((clip) => clip.compositionSrc === path)).map(({ path }) => path),
    ),
  );
  if (pages.length === 0) return null;
  const attached = job.messages?.flatMap(({ attachments = [] }) => attachments.map(({ path }) => path)) ?? [];
  // Pages used as a scene in the timeline count as shown too, beside attachments and files of the
  // answer.
  const elsewhere = new Set([...scenes, ...attached, ...filesOfReply(answer, project.path)]);
  return pages
    .filter(({ path }) => !elsewhere.has(path))
    .map(({ name, path, writes }) => <PageCard key={path} file={{ path, label: name, version: writes }} />);
}
