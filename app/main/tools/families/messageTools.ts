/*
 * Lets an agent post text, files or one question into the chat of the request it is working on. A
 * call first makes sure that the job is at work, then checks each named file, and only then
 * changes the job and publishes it through the job table. Without a question it returns at once;
 * with one it stays open until the ask is settled. Text and files go out before the question, so
 * the person sees them while deciding.
 */
import { applyLineEvent, endAsk } from '@vantora/agent-runtime/runs/foldEvent.ts';
import type { JobRecord } from '@vantora/agent-runtime/runs/jobRecord.ts';
import { type ToolFamily, tool } from '@vantora/agent-runtime/tools/tool.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Answers, Ask, QuestionItem } from '@vantora/studio-contracts/questions/question.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isAtWork } from '@vantora/studio-contracts/jobs/jobState.ts';
import { isProtected } from '@vantora/studio-server/files/projectFiles.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { z } from 'zod';
import type { AgentService } from '../../agents/agentService.ts';

const path = z.string().min(1).max(1000);
const notRunning = 'The request that you worked on has ended, so the person gets no more messages.';

/**
 * Strict objects refuse unknown keys, so a misspelt field is reported to the agent instead of
 * being dropped. Options may be empty, which leaves a question to be answered in the person's own
 * words.
 */
const question = z.strictObject({
  text: z.string().trim().min(1).max(500),
  options: z
    .array(
      z.strictObject({
        label: z.string().trim().min(1).max(80),
        description: z.string().max(200).default(''),
        picture: path.optional().describe('A picture of the project'),
      }),
    )
    .max(8)
    .default([]),
  multiple: z.boolean().default(false),
});

/** Speaking with the person while the work goes on. */
export function buildMessageTools({ table }: Pick<AgentService, 'table'>): ToolFamily {
  // Throws rather than returning nothing, so callers can use the job without a check of their own.
  const working = (id: string | undefined): JobRecord => {
    const job = id === undefined ? undefined : table.find(id);
    if (!job || !isAtWork(job)) throw new Refusal(notRunning);
    return job;
  };

  async function checkFile(project: Folder, where: string, name: string) {
    if (isProtected(name))
      throw new Refusal(
        `${where}: ${name} is private to the app, so the chat cannot show it; name a file the app shows instead`,
      );
    // A path that insideProject rejects and a file that is missing or is a folder all end in the
    // same refusal below.
    const file = await insideProject(project, name).catch(() => undefined);
    const facts = file === undefined ? undefined : await stat(file).catch(() => undefined);
    if (!facts?.isFile()) throw new Refusal(`${where}: ${name} is not a file in this project`);
  }

  function ask(job: JobRecord, item: QuestionItem, signal: AbortSignal): Promise<Answers | 'stopped' | 'replaced'> {
    // Nothing here calls resolve: it travels inside the ask, and whoever settles the ask settles
    // this promise too.
    return new Promise((resolve) => {
      const requestId = randomUUID();
      const own: Ask = { engine: 'app', requestId, items: [item], resolve };
      applyLineEvent(job, { type: 'ask', ask: own }, Date.now());
      table.publish(job);
      // An abort ends the ask by its own requestId, so a later ask on the same job is not touched.
      // It publishes only when endAsk reports that there was something to end.
      signal.addEventListener('abort', () => {
        if (endAsk(job, requestId, 'stopped')) table.publish(job);
      });
    });
  }

  return {
    // Offered also when there is no job, although a call would then be refused by `working`.
    isOffered: async ({ job }) => job === undefined || table.find(job)?.kind !== 'onboarding',
    tools: [
      tool({
        name: 'app.sendMessage',
        teaches:
          'Show the person something in the chat while you work: a picture that you made, or a choice. Ask only what you cannot decide well yourself and what would be costly to redo, one question at a time; two or three real alternatives with pictures are worth more than a paragraph. With a `question` the call waits for the answer.',
        looksOnly: false,
        input: {
          text: z.string().trim().max(2000).default('').describe('One or two plain sentences'),
          files: z.array(path).max(8).default([]).describe('Pictures, films or sounds of the project to show'),
          question: question.optional(),
        },
        async use({ text, files, question: asked }, { job: id, project, signal }) {
          working(id);
          // Text is trimmed by the schema, so a message of spaces alone counts as empty here.
          if (!text && !files.length && !asked) throw new Refusal('Say something, show a file, or ask a question.');
          // All files and option pictures are checked before anything is posted, so a bad name in
          // the last place leaves no half-shown message. The index in the refusal, such as
          // files[2], counts from zero.
          for (const [at, file] of files.entries()) await checkFile(project, `files[${at}]`, file);
          for (const [at, { picture }] of (asked?.options ?? []).entries())
            if (picture) await checkFile(project, `question.options[${at}].picture`, picture);
          // Looked up a second time because the file checks took time, and the request may have
          // ended meanwhile.
          const job = working(id);
          if (text || files.length) {
            const attachments = files.map((file) => ({ path: file, kind: kindOf(file) }));
            // An empty text or an empty list of files adds no key at all, so a message holds only
            // what was really given.
            job.messages = [...(job.messages ?? []), { ...(text && { text }), ...(files.length && { attachments }) }];
            table.publish(job);
          }
          if (!asked) return 'Shown.';
          const { text: words, options, multiple } = asked;
          const shown = options.map(({ picture, ...option }) => ({ ...option, ...(picture && { picture }) }));
          // The id is also the key under which the reply is read below, so the two must change
          // together.
          const item = {
            id: 'answer',
            header: '',
            question: words,
            options: shown,
            multiple,
            other: true,
            secret: false,
          };
          const answer = await ask(job, item, signal);
          // A string means that the ask was stopped or replaced, not answered; the agent gets a
          // plain result instead of an error.
          if (typeof answer === 'string') return { dismissed: true };
          return { answer: answer.answer };
        },
      }),
    ],
  };
}
