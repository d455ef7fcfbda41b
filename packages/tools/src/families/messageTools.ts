/*
 * Lets a running job speak to the person in its chat, with words, files or one card. A call passes
 * through gates in order: the job must still be at work, the message must pass its check, and the
 * files it names must exist and be showable. Only then is the message shown on the job's record
 * and published through the table. A message without question items returns at once, while one
 * with them holds the call open until answers, a stop or the time limit.
 */
import { type CheckedMessage, checkMessage, messageInput, showMessage } from '@vantora/runs/cards/checkMessage.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import type { JobTable } from '@vantora/runs/jobTable.ts';
import { uploadsNote } from '@vantora/runs/questions.ts';
import { askPerson } from '@vantora/runs/runApproval.ts';
import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isProtected } from '@vantora/studio-server/files/projectFiles.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { stat } from 'node:fs/promises';
import type { z } from 'zod';
import { type ToolFamily, tool } from '../tool.ts';

/** A call of a tool ends after ten minutes; the question stays in the chat, and its answer comes as the next turn. */
const answerWaitMs = 9 * 60_000;

/** Every file that a message names, with the place where it does. */
function filesOf(
  { files = [], questions = [], motions }: z.infer<z.ZodObject<typeof messageInput>>,
  { motion }: CheckedMessage,
) {
  // The first half of a pair is the path into the input, such as `questions[1].choices.a.picture`
  // for choice `a` of the second question. It opens the refusal, so the caller can tell which
  // field to change.
  const named = [
    ...files.map((file, at) => [`files[${at}]`, file]),
    ...questions.flatMap(({ about, choices = [] }, at) => [
      [`questions[${at}].about.image`, about && 'image' in about ? about.image : undefined],
      ...choices.map(({ id, picture }) => [`questions[${at}].choices.${id}.picture`, picture]),
    ]),
    ['motions.previewOn', motions && (motion?.asset as { path?: string } | undefined)?.path],
  ];
  // Optional fields that were left out arrive as undefined and drop out here, which also narrows
  // the pairs to plain strings.
  return named.filter((pair): pair is [where: string, file: string] => pair[1] !== undefined);
}

/**
 * Privacy is tested before the disk is touched, so a private name gets the same refusal whether or
 * not it exists.
 */
async function checkFile(project: Folder, where: string, name: string) {
  if (isProtected(name))
    throw new Refusal(
      `${where}: ${name} is private to the app, so the chat cannot show it; name a file the app shows instead`,
    );
  // A path that cannot be resolved and a stat that fails both end as undefined, so they share one
  // refusal with folders.
  const file = await insideProject(project, name).catch(() => undefined);
  const facts = file === undefined ? undefined : await stat(file).catch(() => undefined);
  if (!facts?.isFile()) throw new Refusal(`${where}: ${name} is not a file in this project`);
}

/** Speaking with the person while the work goes on. */
export function buildMessageTools(table: Pick<JobTable, 'find' | 'publish'>): ToolFamily {
  // Throws instead of returning undefined, so callers can use the record without a check of their
  // own.
  const working = (id = ''): JobRecord => {
    const job = table.find(id);
    if (!job || !isAtWork(job))
      throw new Refusal('The request that you worked on has ended, so the person gets no more messages.');
    return job;
  };

  return {
    tools: [
      tool({
        name: 'app.sendMessage',
        teaches:
          'Show the person something in the chat while you work: words, files that you made, or one card. Ask only what you cannot decide well yourself and what would be costly to redo; two or three real alternatives with pictures are worth more than a paragraph. With `questions` the call waits for the answers. The other cards are answered by their next message: end your turn after one.',
        looksOnly: false,
        input: messageInput,
        async use(input, { job: id, project, signal }) {
          working(id);
          let checked: CheckedMessage;
          try {
            checked = checkMessage(input);
            for (const [where, file] of filesOf(input, checked)) await checkFile(project, where, file);
          } catch (failure) {
            // Only a Refusal becomes an answer that the agent can act on; other failures go on up.
            if (failure instanceof Refusal) return { error: failure.message };
            throw failure;
          }
          // The file checks awaited, and the job may have ended meanwhile, so it is looked up
          // again. No await stands between here and the publishing.
          const job = working(id);
          if (signal.aborted) return { dismissed: true };
          const { items } = checked;
          // Only a new question card is held back by an unanswered one; plain words and files
          // still go through.
          if (items && job.own.asks.length)
            return { error: 'questions: the person has not answered your last card yet' };
          showMessage(job, checked);
          table.publish(job);
          if (!items) return { shown: true };
          // The wait is 540,000 ms, a minute short of the ten that a call has, which leaves time
          // to return the `waiting` note.
          const answers = await askPerson(table, job.id, { items }, { signal, timeoutMs: answerWaitMs });
          if (answers === 'late')
            return { waiting: true, note: 'No answer yet. End your turn: it comes as their next message.' };
          return answers === 'stopped' ? { dismissed: true } : { answers, note: uploadsNote(answers) };
        },
      }),
    ],
  };
}
