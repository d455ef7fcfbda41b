import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { sidecarOf, stemOf } from './sidecar.ts';
import { withIds } from './transcriptRecord.ts';
import type { HeardSpeech } from './transcriptStore.ts';
import { looseWord, type Segment, wordsOfSegments } from './wordsFrom.ts';

const ending = /\.(srt|vtt|json)$/i;
const time = /(?:(\d+):)?(\d+):(\d+)[.,](\d{1,3})/g;

const word = looseWord.extend({ seat: z.number().int().optional() });
const segment = z.object({
  text: z.string().optional(),
  start: z.number().optional(),
  end: z.number().optional(),
  speaker: z.string().nullish(),
  words: z.array(word).optional(),
});
const written = z.union([
  z.array(word).transform((words) => ({ words })),
  z.object({
    /** The recording that the words are of. */
    audio: z.string().optional(),
    language: z.string().nullish(),
    words: z.array(word).optional(),
    segments: z.array(segment).optional(),
  }),
]);

export type WrittenWords = HeardSpeech & { audio?: string };

export const isWordsFile = (path: ProjectPath) => ending.test(path);

/** What a subtitle file, or a transcript of another program, says; nothing when it holds no words with times. */
export function parseWordsFile(path: ProjectPath, text: string): WrittenWords | undefined {
  const kind = ending.exec(path)?.[1]?.toLowerCase();
  const read = kind === 'json' ? readJson(text) : { segments: readCues(text) };
  const words = withIds(wordsOfSegments(read?.segments ?? []));
  if (!read || !words.length) return undefined;
  const { audio, language } = read;
  return {
    engine: 'file',
    model: kind!,
    words,
    ...(language && { detectedLanguage: language }),
    ...(audio && { audio }),
  };
}

function readJson(text: string): { segments: Segment[]; language?: string; audio?: string } | undefined {
  try {
    const { data } = written.safeParse(JSON.parse(text));
    if (!data) return undefined;
    if (!('segments' in data || 'audio' in data || 'language' in data)) return { segments: [{ words: data.words }] };
    const { audio, language, segments, words } = data;
    return {
      segments: words ? [{ words }] : (segments ?? []),
      ...(language && { language }),
      ...(audio && { audio }),
    };
  } catch {
    return undefined;
  }
}

/** Cues of SRT and VTT: a line with two times, and the text below it up to an empty line. */
function readCues(text: string): Segment[] {
  return text
    .replaceAll('\r', '')
    .split(/\n\s*\n/)
    .flatMap((block) => {
      const lines = block.split('\n');
      const at = lines.findIndex((line) => line.includes('-->'));
      const [start, end] = [...(lines[at] ?? '').matchAll(time)].map(
        ([, hours = 0, minutes, seconds, part = '']) =>
          Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) + Number(`0.${part}`),
      );
      if (start === undefined || end === undefined) return [];
      const said = lines.slice(at + 1).join(' ');
      const speaker = /<v(?:\.[^ >]*)? ([^>]+)>/.exec(said)?.[1];
      return [{ start, end, text: said.replace(/<[^>]*>|\{\\[^}]*\}/g, ''), ...(speaker && { speaker }) }];
    });
}

/** Files that may hold a recording's words by their names, the app's own first: "talk.srt" and "talk.en.vtt" for "talk.mp4". */
export function wordsFilesOf(recording: ProjectPath, paths: readonly ProjectPath[]): ProjectPath[] {
  const stem = `${stemOf(recording)}.`;
  const named = paths.filter(
    (path) => path.startsWith(stem) && /^((transcript|words|[a-z]{2}(-\w+)?)\.)?\w+$/i.test(path.slice(stem.length)),
  );
  return named
    .filter(isWordsFile)
    .toSorted((a, b) => Number(b === sidecarOf(recording)) - Number(a === sidecarOf(recording)));
}

/** Whose words a file holds that was dropped into the film: the recording of its name, else the only one that has none. */
export function recordingOf(
  file: ProjectPath,
  recordings: readonly { src: ProjectPath; hasWords: boolean }[],
): ProjectPath | undefined {
  const nameOf = (path: ProjectPath) => path.slice(path.lastIndexOf('/') + 1);
  const byPath = recordings.filter(({ src }) => wordsFilesOf(src, [file]).length);
  const byName = recordings.filter(({ src }) => wordsFilesOf(nameOf(src), [nameOf(file)]).length);
  const wordless = recordings.filter(({ hasWords }) => !hasWords);
  return [byPath, byName, wordless, recordings].find(({ length }) => length === 1)?.[0]?.src;
}
