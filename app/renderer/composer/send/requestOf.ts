import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import { momentsIn, promptFiles, referenceAttachments } from '../references/promptFiles.ts';
import { plainWords, referencesIn, referencesOf } from '../references/promptReference.ts';
import { splitAbilities } from '../references/wordsAndTools.ts';
import { remixClosing } from '../slots/remixClosing.ts';
import { buildInstruction, sentRow, type Instruction } from './buildInstruction.ts';

/** What the agent is asked, from what the person wrote and picked. Refuses a reference that has lost its thing. */
export function requestOf(message: string, rows: readonly EditRow[]): Instruction & { details: RequestDetails } {
  const { instruction, target, details } = buildInstruction(forAgent(message), rows.map(rowForAgent));
  // The words of a row can name and carry what the message can.
  const all = [message, ...rows.flatMap((row) => [row.instruction, row.note ?? ''])].join('\n');
  const ask = plainWords(splitAbilities(message).words).trim();
  const lists = {
    threadIds: rows.flatMap(({ comment }) => comment?.threadId ?? []),
    attachments: referenceAttachments([...promptFiles(all), ...rows.flatMap(filesOfRow)]),
    abilities: referencesOf(all, 'ability').map(({ id }) => id),
    momentIds: momentsIn(all).map(({ id }) => id),
    pillKinds: [...new Set(referencesIn(all).map(({ t }) => t))],
  };
  const inspirationCount = referencesIn(all).filter(({ t }) =>
    /^(?:inspiration|moment|style|template)$/.test(t),
  ).length;
  // A moment that stands for a format brings the way in which such films are made.
  const formatSkill =
    referencesOf(all, 'skill').findLast(({ format }) => format)?.name ??
    momentsIn(all).findLast((moment) => moment.formatSkill)?.formatSkill;
  return {
    instruction,
    target,
    details: {
      ...details,
      ask,
      ...Object.fromEntries(Object.entries(lists).filter(([, list]) => list.length > 0)),
      ...(formatSkill && { formatSkill }),
      ...(inspirationCount > 0 && { inspirationCount }),
      // The message as it was written, with its pills: the agent gets plain words, the chat shows these.
      ...((rows.length > 0 || ask !== message.trim()) && { sent: { rows: rows.map(sentRow), words: message.trim() } }),
    },
  };
}

/** The words first, then what each tool asks. */
function forAgent(message: string, between = '\n\n'): string {
  const { tokens, words } = splitAbilities(message);
  const own = plainWords(words).trim() + remixClosing(words);
  return [own, tokens.map(plainWords).filter(Boolean).join(' ')].filter(Boolean).join(between);
}

const rowForAgent = (row: EditRow): EditRow => ({
  ...row,
  instruction: forAgent(row.instruction, ' '),
  ...(row.note && { note: forAgent(row.note, ' ') }),
});

function filesOfRow({ file, still }: EditRow): Attachment[] {
  if (file) return [{ path: file.path, kind: file.kind, name: file.name }];
  return still ? [{ path: still.path, kind: 'image' }] : [];
}
