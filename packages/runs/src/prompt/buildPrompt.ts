import type { Seconds } from '@vantora/studio-contracts/units.ts';

import { showSeconds } from './numbers.ts';
import { escapeContext, quote } from './quote.ts';
import { type Frame, type Pointing, targetParts } from './targetParts.ts';

export interface PromptContext extends Pointing {
  /** One of the writers of a first film: it reads a few plain sentences. */
  mode?: 'onboarding';
  /** The frame that the points of marks are measured in. */
  frame?: Frame;
  /** Corrections since the request, oldest first, and where the playhead stood at each. */
  steers?: readonly string[];
  steerPlayheads?: readonly (Seconds | undefined)[];
  /** Files that came with the request, quoted, with their sizes and lengths. */
  files?: readonly string[];
  /** Folders that must stay as they are. */
  readOnly?: readonly string[];
  /** What was said to other agents. */
  earlier?: string;
  project?: string;
  /** Guides that the person picked. */
  guides?: string;
  /** Comments that it is about. */
  threadIds?: readonly string[];
  /** The picture that a reviewer's note was made on. */
  reviewFrame?: string;
  /** Names of the repositories that came with the request. */
  repos?: readonly string[];
  /** Paragraphs of other concerns: transcripts, generated footage, referenced films. */
  more?: readonly string[];
}

const targetNote = 'Where the instruction says "this" or "it", it means what the person picked.';

/** The person's words, followed by what the app knows about them in one block that nothing inside it can close. */
export function buildPrompt(instruction: string, context: PromptContext): string {
  const { target, marks } = targetParts(context, context.frame);
  if (context.mode === 'onboarding') {
    const request = [target, marks && `${marks}\n`, `Instruction: ${instruction}`].filter(Boolean).join(' ');
    return [request, corrections(context)].filter(Boolean).join('\n\n');
  }
  const { files = [], more = [], readOnly = [], repos = [], reviewFrame, threadIds = [] } = context;
  const pieces = [
    context.earlier,
    context.project,
    context.guides,
    target,
    reviewFrame && `The reviewer's note was made on the frame ${quote(reviewFrame)}: look at it first.`,
    ...more,
    context.target ? targetNote : '',
    marks.trim(),
    declineNote(threadIds.length),
    files.length ? `Files that came with the request: ${files.join(', ')}.` : '',
    readOnly.length ? `Read only, do not change files in: ${readOnly.map(quote).join(', ')}.` : '',
    repos.length
      ? `Attached code: ${repos.map(quote).join(', ')}. Read it with the repo tools; it is never changed.`
      : '',
  ];
  const told = escapeContext(pieces.filter(Boolean).join('\n\n'));
  const content = [told, corrections(context)].filter(Boolean).join('\n\n');
  return content ? `${instruction}\n\n<app_context>\n${content}\n</app_context>` : instruction;
}

/** Each comment hears what became of it. */
function declineNote(comments: number): string {
  if (comments === 0) return '';
  return comments === 1
    ? 'This is a comment on the film. If you decline it, start your reply with "DECLINED:" and say why.'
    : 'These are comments on the film. If you decline any of them, add one line for each: "DECLINED #<number>: why". The others count as done.';
}

function corrections({ steers = [], steerPlayheads = [] }: PromptContext): string {
  if (!steers.length) return '';
  const lines = steers.map((text, index) => `${index + 1}. ${correction(text, steerPlayheads[index])}`);
  const heading =
    'Corrections from the person since (newest last; they supersede the instruction where they disagree):';
  return [heading, ...lines].join('\n');
}

/** A correction as the agent reads it, with where the person was looking. */
export function correction(text: string, playhead?: Seconds): string {
  return playhead === undefined ? text : `${text} (playhead at ${showSeconds(playhead)})`;
}

/** The prompt of a turn that takes the corrections on top of what the last one did. */
export function resumePrompt(corrected: readonly string[]): string {
  return `The person corrected the request. Apply this on top of what you already did: ${corrected.join('\n\n')}`;
}

/** The prompt of a turn that takes up work that was broken off. */
export function continuePrompt(instruction: string, steers: readonly string[] = []): string {
  const words = 'Your last turn was cut off. Look at what is there already, then finish this request:';
  return [`${words}\n\n${instruction}`, corrections({ steers, target: null })].filter(Boolean).join('\n\n');
}

/** For a request that takes the place of an earlier message and all that followed it. */
export function replacedNote(count: number, words?: string): string {
  const subject = words ? `their earlier message “${words}”` : 'an earlier message';
  const after = count - 1;
  const tail = after > 0 ? ` and the ${after === 1 ? 'turn' : `${after} turns`} after it` : '';
  return `The person edited ${subject}: this request replaces it${tail}. Treat what they asked there as withdrawn. Those turns no longer show in the chat, but what they changed in the project is still there, so work from the project as it is now.`;
}
