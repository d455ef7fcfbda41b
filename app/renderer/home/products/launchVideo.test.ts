/*
 * Checks how launchRequest words a request for an empty prompt, for files, for an idea and for a
 * site. Each case goes in with the same motion, and plainWords turns the pills of the answer into
 * readable text before it is matched.
 */
import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { expect, test } from 'vitest';
import { plainWords, writePillToken } from '../../composer/references/promptReference.ts';
import { launchRequest } from './launchVideo.ts';

/**
 * The kind matters here: launchRequest reads it back from the pill to tell footage from pictures.
 */
const file = (name: string, kind: 'image' | 'video' | 'audio') =>
  writePillToken({ t: 'file', path: name, name, kind } satisfies PromptReference);
const motion = { t: 'template', name: 'slow-push', title: 'Slow push' } satisfies PromptReference;

// The blank before each `$` is part of what is checked, as typed words follow it. The wheel is
// named before the cup, though it comes second in the prompt, since the order of the roles
// decides. The idea loses its own full stop, or it would break the sentence around it.
test.each([
  {
    why: 'nothing but a motion',
    words: '',
    request: /^Create a launch video with the motion of Slow push\. Build a cohesive storyline\. $/,
  },
  {
    why: 'three kinds of material, and a kit',
    words: `${file('cup.png', 'image')} ${file('wheel.mp4', 'video')}`,
    kit: 'Kiln Day',
    request:
      /^Create a launch video with the motion of Slow push, my footage @wheel\.mp4 and my pictures @cup\.png\. Make it in the Kiln Day brand kit's fonts, colors and logo and build a cohesive storyline\. $/,
  },
  {
    why: 'an idea in a kit',
    words: 'the open studio day.',
    kit: 'Kiln Day',
    request:
      /\. Make it about the open studio day in the Kiln Day brand kit's fonts, colors and logo and build a cohesive storyline\. $/,
  },
  {
    why: 'a site speaks for the brand',
    words: 'https://www.holm.example/times',
    request: /\. Capture the brand fonts and assets from holm\.example and build a cohesive storyline\. $/,
  },
])('$why', ({ kit, request, words }) => expect(plainWords(launchRequest(words, motion, kit))).toMatch(request));
