import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { stemOf } from './sidecar.ts';
import type { Segment } from './wordsFrom.ts';

const previewWords = 40;

export interface TranscriptionAnswer {
  text?: string;
  language?: string | undefined;
  segments?: readonly Segment[];
  transcript?: unknown;
  [more: string]: unknown;
}

interface Asked {
  project: Folder;
  file: ProjectPath;
  range?: { from: Seconds; to: Seconds } | undefined;
  detail?: 'short' | 'full' | undefined;
}

/**
 * What an agent is told of a recording's words. All of them with their times would fill its head, so they lie in a file
 * beside the recording; where that cannot be, the agent gets them after all.
 */
export async function keepHeardWords(
  answer: TranscriptionAnswer,
  { project, file, range, detail }: Asked,
): Promise<object> {
  const { segments, text, transcript: _transcript, ...more } = answer;
  const words = (segments ?? []).flatMap((segment) =>
    (segment.words ?? []).map(({ word, text: said = word, ...rest }) => ({ text: said, ...rest })),
  );
  if (detail === 'full' || range || !words.length) return answer;
  const wordsFile = `${stemOf(file)}.heard.json`;
  try {
    await writeJsonInside(project, wordsFile, { audio: file, language: answer.language ?? null, words });
  } catch (failure) {
    noteError(failure, 'keepHeardWords');
    return answer;
  }
  const said = (text ?? segments!.map((segment) => segment.text).join(' ')).split(/\s+/).filter(Boolean);
  return {
    ...more,
    preview: said.slice(0, previewWords).join(' ') + (said.length > previewWords ? ' …' : ''),
    wordCount: words.length,
    wordsFile,
    note: `Every word with its start and end seconds and speaker is in ${wordsFile}; read that file. detail full sends them here.`,
  };
}
