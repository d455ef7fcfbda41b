import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { parseAutomationFile, type AutomationFile } from '@vantora/core/lanes/automation.ts';
import { readChain } from '@vantora/core/lanes/effectChain.ts';
import { mixSamplesAt } from '@vantora/core/sound/carve.ts';
import { readCarveSettings } from '@vantora/core/sound/carveSettings.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { pathOfFile } from '../frameToken.ts';
import { clipClock } from './clipClock.ts';
import { decodeSound, fileAddress, workOnSound } from './soundWork.ts';

/** Hertz: all that carries a voice lies below half of it. */
const RATE = 16_000;
/** Samples over which the speed of a ramp counts as steady. */
const BLOCK = 800;

/** Clips that are heard while `bed` plays, other than those of its own group. */
export function voicesOver(bed: TimelineElement, clips: readonly TimelineElement[]): TimelineElement[] {
  return clips.filter(
    (clip) =>
      clip !== bed &&
      clip.src !== undefined &&
      (clip.tag === 'audio' || (clip.tag === 'video' && clip.hasAudio !== false)) &&
      !clip.hidden &&
      (bed.audioGroup === undefined || clip.audioGroup !== bed.audioGroup) &&
      clip.start < bed.start + bed.duration &&
      clip.start + clip.duration > bed.start,
  );
}

/** The attributes by which a clip makes room for those who speak over it. */
export async function duckUnder(projectId: string, bed: TimelineElement, voices: readonly TimelineElement[]) {
  const [own, ...spoken] = await Promise.all([bed, ...voices].map((clip) => heardOf(projectId, clip)));
  const buffers = spoken.flatMap((samples, at) =>
    samples ? [{ samples, offsetSeconds: voices[at]!.start - bed.start }] : [],
  );
  if (buffers.length === 0) throw new Refusal('No voice could be read to make room for.');
  const sources = voices.flatMap(({ domId }) => domId ?? []);
  const settings = { ...readCarveSettings(null), sources };
  const { chain, automation } = await workOnSound(
    'makeRoomForVoice',
    { chain: readChain(bed.fxChain ?? null), automation: lanesOf(bed) },
    { voice: mixSamplesAt(buffers, RATE), bed: own ?? null, rate: RATE, strength: settings.strength },
  );
  return {
    [names.effects]: JSON.stringify(chain),
    [names.automation]: JSON.stringify(automation),
    [names.carve]: JSON.stringify(settings),
  };
}

function lanesOf({ automation }: TimelineElement): AutomationFile {
  return automation ? parseAutomationFile(automation) : { version: 1, lanes: [] };
}

/** What is heard of a clip's recording, at the clip's own speed. Undefined where it has no sound that can be read. */
async function heardOf(projectId: string, clip: TimelineElement): Promise<Float32Array | undefined> {
  const path = pathOfFile(clip.src!);
  const sound = path && (await decodeSound(fileAddress(projectId, path), { rate: RATE }).catch(() => undefined));
  const channel = sound ? sound.channels[0] : undefined;
  if (!channel) return undefined;
  const { sourceOf } = clipClock(clip);
  const heard = new Float32Array(Math.round(clip.duration * RATE));
  for (let block = 0; block < heard.length; block += BLOCK) {
    const from = sourceOf(block / RATE) * RATE;
    const speed = (sourceOf((block + BLOCK) / RATE) * RATE - from) / BLOCK;
    for (let at = 0; at < BLOCK; at += 1) heard[block + at] = channel[Math.round(from + at * speed)] ?? 0;
  }
  return heard;
}
