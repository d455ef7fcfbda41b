/**
 * What the page of a film may answer to a capture. The film's own scripts can replace whatever it is asked with, so sizes and
 * times are numbers within reason, and words are no more than words.
 */
import type { FilmEvent, FoundElements } from '@vantora/core/frame/inspection.ts';
import { LONGEST_TIMELINE_SECONDS } from '@vantora/core/limits.ts';
import { z } from 'zod';
import type { UnreadyVideos } from './videoReadiness.ts';

const number = z.number().min(-1e9).max(1e9);
const seconds = z.number().min(-LONGEST_TIMELINE_SECONDS).max(LONGEST_TIMELINE_SECONDS);
const word = z.string().max(4000);

export const filmSeconds = z.number().min(0).max(LONGEST_TIMELINE_SECONDS);

export const elementBox = z.object({ left: number, top: number, width: number, height: number }).nullable();
export const elementBoxes = z.array(elementBox);

export const unreadyVideos: z.ZodType<UnreadyVideos | 0> = z.union([
  z.literal(0),
  z.object({ count: number, source: word, type: word, ready: number, network: number }),
]);

const about = z.object({
  target: z.object({
    selector: word,
    selectorIndex: z.number().int().min(0),
    sourceFile: word,
    id: word.optional(),
    vnaId: word.optional(),
  }),
  tag: word,
  classes: z.array(word),
  label: word.optional(),
  src: word.optional(),
  composition: word.optional(),
});

export const foundElements: z.ZodType<FoundElements[]> = z.array(
  z.object({
    matches: z.number().int().min(0).nullable(),
    elements: z.array(
      about.extend({
        text: word,
        box: z.object({ x: number, y: number, width: number, height: number }),
        visible: z.boolean(),
        on: z.object({ start: seconds, end: seconds }).optional(),
        styles: z.record(z.string(), z.string()),
        overflows: z.literal(true).optional(),
      }),
    ),
  }),
);

export const filmEvents: z.ZodType<FilmEvent[]> = z.array(
  z.object({
    kind: z.enum(['animation', 'clip']),
    element: about,
    tween: word,
    composition: word,
    start: number,
    end: number,
    values: z.record(z.string(), z.unknown()),
    from: z.literal(true).optional(),
    ease: word.optional(),
    repeat: number.optional(),
  }),
);

/** Whether the page could show the moment that it was asked for. */
export const wasReached = z.boolean();
