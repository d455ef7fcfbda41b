/** Talks of which each person has a recording of their own: who speaks is known by the file. */
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';

/** A silence after which somebody else may answer. */
const PARAGRAPH_PAUSE: Seconds = 1;
/** Recordings that were made together play together, for this share of the shorter one at least. */
const LEAST_SHARED = 0.5;

export interface SpeakerFiles {
  /** In the order of their speakers. */
  files: ProjectPath[];
  /** What they say to each other, in its order; the pictures bring no words. */
  blocks: ScriptBlock[];
}

/** The speaker of the file at that place, as transcripts name theirs. */
export const speakerOfFile = (place: number) => `speaker_${place}`;

/** Null for a film that is no such talk. */
export function speakerFiles(blocks: readonly ScriptBlock[]): SpeakerFiles | null {
  const spoken = blocks.filter(({ clip, words }) => clip.tag === 'audio' && words.length > 0);
  const files = [...new Set(spoken.map(({ src }) => src))];
  if (files.length < 2 || !files.every((file, at) => at === 0 || playTogether(spoken, files[0]!, file))) return null;
  const said = spoken.flatMap((block) => paragraphsOf(block, speakerOfFile(files.indexOf(block.src))));
  return { files, blocks: said.toSorted((one, other) => one.start - other.start) };
}

function playTogether(blocks: readonly ScriptBlock[], one: ProjectPath, other: ProjectPath): boolean {
  const [first, second] = [one, other].map((file) => blocks.filter(({ src }) => src === file)) as [
    ScriptBlock[],
    ScriptBlock[],
  ];
  const length = (all: readonly ScriptBlock[]) => all.reduce((sum, { start, end }) => sum + end - start, 0);
  let shared = 0;
  for (const a of first)
    for (const b of second) shared += Math.max(0, Math.min(a.end, b.end) - Math.max(a.start, b.start));
  return shared >= LEAST_SHARED * Math.min(length(first), length(second));
}

function paragraphsOf(block: ScriptBlock, speaker: string): ScriptBlock[] {
  const parts: ScriptWord[][] = [];
  for (const word of block.words) {
    const last = parts.at(-1)?.at(-1);
    if (last && word.source.start - last.source.end < PARAGRAPH_PAUSE) parts.at(-1)!.push({ ...word, speaker });
    else parts.push([{ ...word, speaker }]);
  }
  return parts.map((words) => ({ ...block, words, para: true, start: words[0]!.start, end: words.at(-1)!.end }));
}
