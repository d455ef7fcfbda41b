/*
 * Narrows the files given to a comment down to the pictures that still fit beside those its words
 * hold, and keeps a sentence about the rest.
 */
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useEffect, useRef, useState } from 'react';
import type { TakesFiles } from '../composer/prompt/promptPlace.ts';
import { MOST_PICTURES, picturesIn } from '../composer/comments/stageComment.ts';

export const TOO_MANY = `A comment can carry up to ${MOST_PICTURES} pictures.`;

/** Of files, a comment takes a few pictures. `refused` tells what was left out of those that came last. */
export function useCommentPictures(words: string) {
  const [refused, refuse] = useState('');
  // A ref, because takes is made once and would otherwise go on seeing the words of the first
  // render.
  const held = useRef(0);
  useEffect(() => {
    held.current = picturesIn(words).length;
  }, [words]);
  const [takes] = useState((): TakesFiles => (files) => {
    const pictures = files.filter(({ kind, name }) => (kind ?? kindOf(name)) === 'image');
    // Without the floor of 0, one picture too many would make this slice(0, -1), which takes all
    // but the last.
    const taken = pictures.slice(0, Math.max(0, MOST_PICTURES - held.current));
    if (pictures.length < files.length) refuse('Only pictures can go in a comment.');
    else refuse(taken.length < pictures.length ? TOO_MANY : '');
    return taken;
  });
  return [takes, refused, refuse] as const;
}
