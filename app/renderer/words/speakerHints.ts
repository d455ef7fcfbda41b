import { speakerOfFile } from '@vantora/core/words/script/speakerFiles.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { SpeakerHint, SpeakerNames } from '@vantora/studio-contracts/words/speakerNames.ts';
import { storedByPath } from '../composer/draft/storedByPath.ts';
import type { PathKeyed } from '../frame/project/renames.ts';
import type { Turn } from './scriptText.ts';

/** Names that are not theirs, as the person has said: recording, speaker and name. */
const dismissals = storedByPath<{ hints: readonly string[] }>('vna-speaker-hints', {
  read: ({ hints }) => ({ hints: Array.isArray(hints) ? hints : [] }),
  write: (state) => (state.hints.length > 0 ? state : undefined),
});

export const dismissedHintsOf = dismissals.storeOf;
export const dismissedHintsByPath: PathKeyed = {
  move: (from, { path }) => dismissals.move(from, path),
  free: dismissals.forget,
};

const keyOf = (src: ProjectPath, label: string, { name }: SpeakerHint) => [src, label, name].join('\n');

/** In a talk with a recording for each person, the speaker goes by the file, and transcripts know nothing of that. */
export const hintsOfFiles = (files: readonly ProjectPath[], hints: HintParts['hints']): HintParts['hints'] =>
  Object.fromEntries(
    files.flatMap((src, at) => {
      const [hint] = Object.values(hints[src] ?? {});
      return hint ? [[src, { [speakerOfFile(at)]: hint }]] : [];
    }),
  );

interface HintParts {
  speakers: SpeakerNames;
  hints: Record<ProjectPath, Record<string, SpeakerHint>>;
  dismissed: readonly string[];
}

/** A name is asked about once, where its speaker is first named. Who has a name is not asked about. */
export function withHints(turns: readonly Turn[], { speakers, hints, dismissed }: HintParts): Turn[] {
  const asked = new Set<SpeakerHint>();
  return turns.map((turn) => {
    const { src } = turn.words[0]!;
    const label = turn.opens ? turn.speaker?.label : undefined;
    const hint = label === undefined ? undefined : hints[src]?.[label];
    if (!hint || asked.has(hint) || speakers.names[src]?.[label!] || dismissed.includes(keyOf(src, label!, hint)))
      return turn;
    asked.add(hint);
    return { ...turn, hint };
  });
}

export function dismissHint(project: Folder, { words, speaker, hint }: Turn): void {
  const key = keyOf(words[0]!.src, speaker!.label, hint!);
  dismissals.storeOf(project).setState(({ hints }) => ({ hints: [...hints, key] }));
}
