/*
 * Shows a written video as a row with its still, its length and a press that opens it.
 * useVideoStill gives the state and an address; the address goes on to useVideoLength, which reads
 * the duration through a detached video element. Only the state 'there' makes the row pressable,
 * and 'missing' puts a button for finding the file beside it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { ChangeRow } from '@vantora/kit/pieces/ChangeRow.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { FindMissing } from '../../media/FindMissing.tsx';
import { showFile } from '../../composer/showFile.ts';
import { useVideoStill } from '../files/useVideoStill.ts';
import { fileName } from '../../media/fileWords.ts';
import type { RunChange } from '../model/runChanges.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { VideoPicture } from './ChangePicture.tsx';

/** A video that was written a moment ago may not be whole yet. */
const freshMs = 10_000;
const stateWords = { making: 'Still being written', missing: 'File not found' };

/** A video file that a run has written: a press plays it, or helps to find it once it is gone. */
export function VideoChange({ change }: { change: RunChange }) {
  const { at = 0, meta, path, title } = change;
  const { project } = useChatPlace();
  // Settled once at mount, so the answer does not flip as time passes. Written 4 seconds before,
  // it is fresh; without a time, at is 0 and it is not.
  const [isFresh] = useState(() => Date.now() - at < freshMs);
  const { address, onError, src, state } = useVideoStill(path, at, isFresh);
  const length = useVideoLength(address);
  const isMissing = state === 'missing';
  const row = (
    <ChangeRow
      picture={<VideoPicture src={src} isMissing={isMissing} onError={onError} />}
      title={title}
      detail={state === 'there' ? [meta, clockDuration(length)].filter(Boolean).join(' · ') : stateWords[state]}
      onPress={state === 'there' ? () => void showFile(project.path, { path }) : undefined}
    />
  );
  if (!isMissing) return row;
  return (
    <div className="flex items-center gap-2">
      <div className="min-w-0 flex-1">{row}</div>
      <FindMissing item={{ path, name: fileName(path), kind: 'video' }} project={project}>
        <Button kind="line" size="tool">
          Find it
        </Button>
      </FindMissing>
    </div>
  );
}

/** Reads the file's head alone, and lets go of it. */
function useVideoLength(address: string | undefined): Seconds | undefined {
  const [length, setLength] = useState<Seconds>();
  useEffect(() => {
    if (!address) return;
    // Object.assign sets the properties in this order, so muted and preload are in place before
    // src starts the load.
    const video = Object.assign(document.createElement('video'), { muted: true, preload: 'metadata', src: address });
    // Removing src and calling load makes the element drop its resource. It runs after the
    // metadata and again at cleanup, where a repeat does no harm.
    const release = () => {
      video.removeAttribute('src');
      video.load();
    };
    video.addEventListener('loadedmetadata', () => {
      // A stream with no known end reports Infinity, which is not a length to show.
      if (Number.isFinite(video.duration)) setLength(video.duration);
      release();
    });
    return release;
  }, [address]);
  return length;
}
