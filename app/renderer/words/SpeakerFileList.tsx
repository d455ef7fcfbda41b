/*
 * Draws a scrollable list with one row for each file: first the videos that lie in the film,
 * marked as picture only, then the sounds of `files`, each with its speaker's name. The index in
 * `files` decides the speaker, so another order would put names beside the wrong recordings.
 */
import { speakerOfFile } from '@vantora/core/words/script/speakerFiles.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { SpeakerNames } from '@vantora/studio-contracts/words/speakerNames.ts';
import { useMemo } from 'react';
import { pathOfFile } from '../studio/frameToken.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { ClipFrame } from './ClipFrame.tsx';

/** The recordings of a talk, and whose voice is in each. `files`: the sounds, in the order of their speakers. */
export function SpeakerFileList({ files, speakers }: { files: readonly ProjectPath[]; speakers: SpeakerNames }) {
  const elements = useStudio((studio) => studio.elements);
  // A video cut into several clips gives one row, as the Set drops repeats. The empty array lets
  // flatMap skip other tags and clips without a path.
  const pictures = useMemo(
    () => new Set(elements.flatMap(({ tag, src }) => (tag === 'video' && src && pathOfFile(src)) || [])),
    [elements],
  );
  // Without a stored name, the sound at index 1 reads "Speaker 2".
  const rows = [
    ...[...pictures].map((path) => ({ path, isPicture: true, who: 'Picture only' })),
    ...files.map((path, at) => ({
      path,
      isPicture: false,
      who: speakers.names[path]?.[speakerOfFile(at)] ?? `Speaker ${at + 1}`,
    })),
  ];
  return (
    <ul aria-label="Files" className="m-0 max-h-40 flex-none list-none overflow-y-auto px-3.5 pb-2 text-tool">
      {rows.map(({ path, isPicture, who }) => (
        <li key={path} className="flex h-6 items-center gap-2">
          <ClipFrame src={path} isPicture={isPicture} />
          <span className="min-w-0 truncate" title={path}>
            {path.replace(/^.*\//, '')}
          </span>
          <span className="ml-auto flex-none text-ink-2">{who}</span>
        </li>
      ))}
    </ul>
  );
}
