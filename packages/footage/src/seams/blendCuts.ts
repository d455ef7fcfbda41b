/*
 * Finds talks, the stretches of a film where pieces of one recording play end to end, and lays
 * short made-up transitions over the jumps between them. Earlier blends are taken out first and
 * each recording gets a working copy. Then each talk is planned, its blends are made as files and
 * written into the page, and the changed page goes on to the next talk. Cuts left as they are come
 * back with a reason in words.
 */
import { blendsOf } from '@vantora/core/facts/blends.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import type { PlayingClip } from '@vantora/core/words/playingClips.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Folder, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { wordSpans } from '@vantora/studio-contracts/words/wordSpans.ts';
import type { LookAt } from '../faces/face.ts';
import { cutEdges, type TimelineClip } from './cutEdges.ts';
import { placeJoins, talksOf, trackOf } from './filmSeams.ts';
import { motionEngine } from './joinEngine.ts';
import { makeJoins } from './makeJoins.ts';
import { type HardCut, planSeams, type Seam } from './planSeams.ts';
import { workingFile } from './workingFile.ts';

interface BlendOptions {
  fps: FrameRate;
  /** Cuts of the film that the person wants to stay as they are. */
  keepHard: readonly Seconds[];
  wordsOf: (recording: ProjectPath) => Promise<readonly (Span & { text: string })[]>;
  lookAt: LookAt | undefined;
  /** Working copies lie here, outside the project. */
  copies: Folder;
  signal: AbortSignal;
  tell?: (what: { label: 'copies' | 'blends'; done: number; total: number }) => void;
}

export interface CutsBlended {
  html: string;
  blended: Seconds[];
  hard: { at: Seconds; why: string }[];
}

/** Longer ones are seen as a morph, shorter ones as a jump. */
const blendSeconds: Seconds = 0.3;
const near: Seconds = 0.5;

/** Lays a blend over each cut between pieces of one recording, where the picture would jump. Earlier ones are made anew. */
export async function blendCuts(project: Folder, html: string, options: BlendOptions): Promise<CutsBlended> {
  const { copies, fps, keepHard, lookAt, signal, tell, wordsOf } = options;
  // The edit ids let placeJoins find these pieces again in a page that earlier rounds have already
  // changed.
  const film = assignEditIds(blendsOf(html)?.withoutBlends ?? html);
  const talks = talksOf(film);
  const files = new Map<ProjectPath, Awaited<ReturnType<typeof workingFile>>>();
  const recordings = new Set(talks.flatMap((talk) => talk.map(({ src }) => src)));
  for (const src of recordings) {
    tell?.({ label: 'copies', done: files.size, total: recordings.size });
    files.set(src, await workingFile(project, src, copies, signal));
  }
  const clipOf = (clip: PlayingClip): TimelineClip => ({
    start: clip.start,
    end: clip.start + clip.duration,
    track: trackOf(clip),
    rel: clip.src,
    fps: files.get(clip.src)!.fps,
    mediaStart: clip.from,
  });
  // Holds the pieces of all talks, since one of another talk on the same or a higher track can
  // rival a cut.
  const all = talks.flat().map(clipOf);
  const ids = new Map([...files].map(([src, { id }]) => [src, id]));

  const [blended, hard]: [Seconds[], CutsBlended['hard']] = [[], []];
  let text = film;
  for (const talk of talks) {
    const { width, height } = files.get(talk[0]!.src)!;
    const pieces = talk.map(({ from, playsTo }) => ({ start: from, end: playsTo }));
    // Where a clip was only split, the picture goes on by itself.
    const jumps = cutEdges(pieces, all, talk[0]!.start).filter((_, at) => {
      return Math.abs(talk[at + 1]!.from - talk[at]!.playsTo) > 0.02;
    });
    const clips = talk.map(({ duration, from, start }) => ({ start, duration, playbackStart: from }));
    const words = wordSpans([...(await wordsOf(talk[0]!.src))], clips);
    const order = { span: blendSeconds, words, model: motionEngine.model, fps, width, height, ids };
    const first = planSeams(jumps, order);
    // planSeams knows held cuts by their frames, not by time, so a first plan has to name them.
    // With a cut at 2 s, 2.3 in `keepHard` holds it and 2.5 does not.
    const hand = first.seams.filter((seam) => keepHard.some((at) => Math.abs(at - cutAt(seam)) < near));
    const plan = hand.length ? planSeams(jumps, { ...order, hand: hand.map(({ cut }) => cut) }) : first;
    const { failed, made } = await makeJoins(project, plan.seams, {
      ...{ engine: motionEngine, lookAt, width, height, signal },
      where: async (rel) => files.get(rel)!.file,
      onProgress: ({ done, label, total }) => tell?.({ label, done, total }),
    });
    // When stopped, makeJoins returns early with a shorter list, which must not reach the page.
    signal.throwIfAborted();
    // Builds on `text`, not on `film`, or the blends of earlier talks would be lost.
    const joined = placeJoins(text, made, talk);
    text = joined.html;
    blended.push(...joined.placed.map(({ seam }) => cutAt(seam)));
    hard.push(...plan.hard.map(wordsOfCut), ...failed.map(({ seam, why }) => ({ at: cutAt(seam), why: said(why) })));
  }
  return { html: text, blended, hard: hard.toSorted((a, b) => a.at - b.at) };
}

const round = (time: Seconds) => Math.round(time * 100) / 100;
/**
 * The middle of a blend is its cut: 1.8395 s plus half of 8 frames at 25 a second gives 1.9995,
 * rounded to 2.
 */
const cutAt = ({ fps, frames, start }: Seam) => round(start + (frames * fps.den) / fps.num / 2);
const wordsOfCut = ({ at, why }: HardCut) => ({ at: round(at), why: said(why) });

const sentences: Record<string, string> = {
  moves: 'the person has moved too far in between',
  face: 'the face would not look like itself',
  unseen: 'the faces could not be looked at',
  'too short': 'words stand too close to the cut',
  'by hand': 'it was to stay',
};
/**
 * Reasons without a sentence, such as 'another cut is too close' or the message of an error, pass
 * as they are.
 */
const said = (why: string) => sentences[why] ?? why;
