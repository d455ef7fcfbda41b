import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { basename } from 'node:path';

/** A file may only be called a video. What cannot be looked at just now passes. */
export async function refuseWithoutVideo(file: string, signal: AbortSignal): Promise<void> {
  const holdsVideo = await probe(file, signal).then(
    ({ video }) => video !== null,
    (failure: unknown) => !(failure instanceof MediaFailure && failure.reason === 'invalid'),
  );
  if (!holdsVideo) throw new Refusal(`There is no video in ${basename(file)}. Choose another file.`);
}
