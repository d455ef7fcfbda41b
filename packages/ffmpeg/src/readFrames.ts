import type { Readable } from 'node:stream';

/**
 * Reads raw frames of one size out of FFmpeg's output. Each call fills the buffer that it is given and answers false
 * at the end. Between two calls nothing is read, so a slow reader slows FFmpeg down.
 */
export function readFrames(stream: Readable): (frame: Uint8Array) => Promise<boolean> {
  let rest: Uint8Array = new Uint8Array();
  let wanted: { frame: Uint8Array; filled: number; answer: (whole: boolean) => void } | undefined;
  let ended = false;

  const take = (chunk: Uint8Array) => {
    // The output of a program that has ended is set flowing, whether its reader is ready or not.
    if (!wanted) return stream.pause().unshift(chunk);
    const part = chunk.subarray(0, wanted.frame.length - wanted.filled);
    wanted.frame.set(part, wanted.filled);
    wanted.filled += part.length;
    rest = chunk.subarray(part.length);
    if (wanted.filled < wanted.frame.length) return;
    stream.pause();
    answer(true);
  };
  const answer = (whole: boolean) => {
    const asked = wanted;
    wanted = undefined;
    asked?.answer(whole);
  };
  const end = () => {
    ended = true;
    answer(false); // a last frame that is cut short is none
  };
  stream.on('data', take).on('end', end).on('close', end).pause();

  return (frame) =>
    new Promise((settle) => {
      wanted = { frame, filled: 0, answer: settle };
      while (rest.length && wanted) take(rest);
      if (wanted && ended) answer(false);
      else if (wanted) stream.resume();
    });
}
