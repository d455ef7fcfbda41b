import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
import { UPLOAD_PREFIX } from '@vantora/studio-contracts/runs/question.ts';
import type { ChatFile } from '../../media/fileTypes.ts';

/** A name wins over a shorter one that it begins with. */
export function splitFileMentions(text: string, names: readonly string[]): ({ words: string } | { file: string })[] {
  const known = [...new Set(names)].filter(Boolean).sort((one, other) => other.length - one.length);
  if (known.length === 0) return [{ words: text }];
  const plain = known.map(escapePattern);
  return text
    .split(new RegExp(String.raw`@(${plain.join('|')})(?![\p{L}\p{N}_-])`, 'u'))
    .flatMap((piece, place) => (piece ? [place % 2 ? { file: piece } : { words: piece }] : []));
}

export interface ReadAnswer {
  words: string;
  files: ChatFile[];
  /** `id`: of the presenter; `look`: one of theirs, where one was chosen. */
  avatar?: { id: string; model: string; seconds: number | undefined; look: string | undefined };
}

/** An answer as the job keeps it. Without its parts they stand in the words, with commas between them. */
export function readAnswer(answer: string, parts: readonly string[] = answer.split(', ')): ReadAnswer {
  const [, id, model = '', seconds, look] = /^avatar:([^:]+):([^:]*)(?::([\d.]+))?(?::(.+))?$/.exec(answer) ?? [];
  if (id) return { words: '', files: [], avatar: { id, model, look, seconds: seconds ? Number(seconds) : undefined } };
  const isFile = (part: string) => part.startsWith(UPLOAD_PREFIX);
  return {
    words: parts.filter((part) => !isFile(part)).join(', '),
    files: parts.filter(isFile).map((part) => ({ path: part.slice(UPLOAD_PREFIX.length) })),
  };
}
