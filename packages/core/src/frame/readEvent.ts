/*
 * Checks messages from the preview frame against one schema for each type and returns a typed
 * event, or undefined. Lists of clips and footage lose only their malformed items, and optional
 * fields wrapped in `maybe` only themselves, while a malformed required field fails the message or
 * item it is in. A `ready` that fails is turned into a diagnostic, so that a film with a foreign
 * player is reported instead of seeming never to load.
 */
import { CANONICAL_FRAMES_PER_SECOND } from '../marks.ts';
import { PREVIEW_PROTOCOL, type PreviewEvent, type PreviewEvents } from '@vantora/studio-contracts/preview/messages.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { z } from 'zod';

/** Rulers and strips are drawn from these: a film of any length or size would bring the page to a halt. */
const WEEK = 7 * 24 * 3600;
const LONGEST_SIDE = 32_768;

/**
 * Negative times are allowed, down to a week before zero; infinite ones fall outside the range.
 */
const seconds = z.number().min(-WEEK).max(WEEK);
const side = z.number().min(1).max(LONGEST_SIDE);
const record = z.record(z.string(), z.unknown());
const box = z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() });
const texts = z.record(z.string(), z.string());
/** A field of another form is left out, not all that it comes with. */
const maybe = <Field extends z.ZodType>(field: Field) => field.optional().catch(undefined);
const share = maybe(z.number());

const health = z.object({
  droppedShare: z.number(),
  seconds: z.number(),
  choppy: z.boolean(),
  fps: z.number(),
  worstFrameMs: z.number(),
  skippedShare: share,
  waitingShare: share,
  frozenShare: share,
  gapP50Ms: share,
  gapP95Ms: share,
  clockSource: maybe(z.enum(['audio', 'webaudio', 'monotonic'])),
  heldBy: maybe(z.string()),
  steps: maybe(z.object({ p90Ms: z.number(), over16: z.number(), over33: z.number() })),
  motionBlur: maybe(z.object({ level: z.string(), tier: z.string().nullable(), movers: z.number() })),
});

const footage = z.object({
  codec: z.string(),
  width: z.number(),
  height: z.number(),
  bitDepth: z.number(),
  count: z.number(),
});
/**
 * What is no list at all still fails. In a list of three clips where one has a text for its
 * `start`, the other two come through.
 */
const wellFormed = <Item extends z.ZodType>(item: Item) =>
  z.array(z.unknown()).transform((all) => all.flatMap((one) => item.safeParse(one).data ?? []));
const facts = z.object({
  sceneCount: z.number(),
  mountedElementCount: z.number(),
  durationSeconds: z.number(),
  videos: wellFormed(footage),
  copiesReady: z.boolean(),
  lighterAt: maybe(wellFormed(z.number())),
  counts: maybe(z.object({ canvases: z.number(), svgs: z.number(), filtered: z.number(), tweens: z.number() })),
});

const [word, amount, span] = [maybe(z.string()), maybe(z.number()), maybe(seconds)];
/**
 * A `mark` is either true or absent: false is read as undefined.
 */
const [answer, mark] = [maybe(z.boolean()), maybe(z.literal(true))];

/**
 * The plain fields at the top are required, and a clip lacking one is dropped by `wellFormed`. Zod
 * strips keys that are not named here, so a new field of `TimelineElement` would be lost on its
 * way; `satisfies` makes leaving it out a type error.
 */
const clip = z.object({
  key: z.string(),
  id: z.string(),
  label: z.string(),
  tag: z.string(),
  start: seconds,
  duration: seconds,
  track: z.number().int(),
  authoredTrack: z.number().int(),
  zIndex: z.number(),
  kind: word,
  text: word,
  parentCompositionId: word,
  parentCompositionStart: span,
  stackingContextId: word,
  expandedHostKey: word,
  domId: word,
  vnaId: word,
  selector: word,
  selectorIndex: amount,
  sourceFile: word,
  src: word,
  compositionSrc: word,
  sourceDuration: span,
  playbackStart: span,
  playbackStartAttr: maybe(z.enum(['playback-start', 'media-start'])),
  playbackRate: amount,
  speedRamp: word,
  colorGrading: word,
  hasAudio: answer,
  volume: amount,
  fadeIn: span,
  fadeOut: span,
  fxChain: word,
  carve: word,
  automation: word,
  beats: word,
  audioGroup: word,
  audioGroupLabel: word,
  audioGroupVolume: amount,
  audioGroupHidden: answer,
  audioGroupFxChain: word,
  audioGroupAutomation: word,
  audioGroupCarve: word,
  linkId: word,
  syncOrigin: word,
  transition: word,
  transitionSeconds: span,
  captionStyle: word,
  transitionLabel: word,
  timelineRole: word,
  hidden: mark,
  timelineLocked: mark,
} satisfies Record<keyof TimelineElement, z.ZodType>);

/** What a frame may say. It runs a stranger's page, so every field is looked at before it is believed. */
const shapes: { [Type in keyof PreviewEvents]: z.ZodType } = {
  arrived: z.object({}),
  ready: z.object({ protocolVersion: z.literal(PREVIEW_PROTOCOL), fps: z.number().positive(), capabilities: record }),
  state: z.object({ isPlaying: z.boolean(), time: seconds, duration: seconds, order: z.number().optional() }),
  timeline: z.object({ clips: wellFormed(clip) }),
  'preview-copies': z.object({ copies: z.object({ making: z.number(), ready: z.number(), failed: z.number() }) }),
  'preview-health': z.object({ health }),
  'preview-facts': z.object({ facts }),
  diagnostic: z.object({ code: z.string(), details: z.unknown() }),
  'timeline-ready': z.object({ duration: seconds, assetsReady: z.boolean() }),
  'runtime-data-applied': z.object({ channel: z.string(), requestId: z.number(), error: z.string().optional() }),
  'frames-wanted': z.object({
    id: z.number(),
    requests: z.array(z.object({ source: z.string(), time: seconds })).max(16),
  }),
  'autoplay-blocked': z.object({}),
  size: z.object({ width: side, height: side, hasGlass: z.boolean().optional() }),
  changed: z.object({}),
  seeked: z.object({ time: seconds }),
  lost: z.object({}),
  key: z.object({
    key: z.string(),
    code: z.string(),
    shift: z.boolean(),
    alt: z.boolean(),
    ctrl: z.boolean(),
    meta: z.boolean(),
  }),
  pressed: z.object({ x: z.number(), y: z.number() }),
  picked: z.object({
    tagName: z.string(),
    id: z.string().optional(),
    className: z.string().optional(),
    boundingBox: box,
  }),
  text: z.object({
    html: z.string(),
    caret: box.nullable(),
    selection: z.object({ rect: box, styles: texts, colours: z.array(z.string()) }).nullable(),
  }),
};

/** What a runtime from before the protocol had a version leaves unsaid. */
const LEGACY = { protocolVersion: PREVIEW_PROTOCOL, fps: CANONICAL_FRAMES_PER_SECOND, capabilities: {} };

export function readEvent(data: { type?: unknown; protocolVersion?: unknown }): PreviewEvent | undefined {
  const { type, protocolVersion } = data;
  // Only own keys count, or a type such as "toString" would find an inherited member in place of a
  // schema.
  if (typeof type !== 'string' || !Object.hasOwn(shapes, type)) return undefined;
  // For such a runtime the fixed `LEGACY` values are parsed instead of the message, so whatever
  // else it sent is ignored.
  const isLegacy = type === 'ready' && protocolVersion === undefined;
  const read = shapes[type as keyof PreviewEvents].safeParse(isLegacy ? LEGACY : data);
  // `type` and `source` are written last, so no field of the message can replace them.
  if (read.success) return { ...(read.data as object), type, source: 'vna-preview' } as PreviewEvent;
  // Other types are dropped without a word. A `ready` with the right version but an `fps` of 0
  // gives 'invalid_protocol_metadata'; one with another version gives
  // 'unsupported_protocol_version', whatever its other fields hold.
  if (type !== 'ready') return undefined;
  return {
    source: 'vna-preview',
    type: 'diagnostic',
    code: protocolVersion === PREVIEW_PROTOCOL ? 'invalid_protocol_metadata' : 'unsupported_protocol_version',
    details: { message: 'This film brings a player of its own that this app cannot steer.', protocolVersion },
  };
}
