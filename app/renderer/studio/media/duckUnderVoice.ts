import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { parseAutomationFile, type AutomationFile } from '@vantora/core/lanes/automation.ts';
import { readChain } from '@vantora/core/lanes/effectChain.ts';
import { mixSamplesAt } from '@vantora/core/sound/carve.ts';
import { readCarveSettings, type CarveSettings } from '@vantora/core/sound/carveSettings.ts';
import { takeBackRoom } from '@vantora/core/sound/writeCarve.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { pathOfFile } from '../frameToken.ts';
import { clipClock } from './clipClock.ts';
import { decodeSound, fileAddress, workOnSound } from './soundWork.ts';

/** Hertz: all that carries a voice lies below half of it. */
const RATE = 16_000;
/** Samples over which the speed of a ramp counts as steady. */
const BLOCK = 800;

/** Names of sounds in which nobody speaks. */
const NO_VOICE =
  /\b(?:music|song|score|soundtrack|track|beats?|loop|theme|jingle|sfx|fx|effects?|ambien\w*|atmos?\w*|foley|whoosh|noise)\b/i;
const mayBeVoice = ({ domId = '', label, src = '' }: TimelineElement) =>
  !NO_VOICE.test([domId, label, src.split('/').at(-1)].join(' ').replaceAll(/[-_.%\d]+/g, ' '));

/** Sounds that make room as one. Their effects and lanes begin with the film. */
interface GroupBed extends Pick<TimelineElement, 'label' | 'start' | 'duration' | 'fxChain' | 'automation' | 'carve'> {
  audioGroup: string;
  members: readonly TimelineElement[];
}
/** What makes room for a voice. */
export type Bed = TimelineElement | GroupBed;

export function carveOf({ carve }: Pick<Bed, 'carve'>): CarveSettings & { isOn: boolean } {
  let written: unknown;
  try {
    written = carve ? JSON.parse(carve) : null;
  } catch {
    written = null;
  }
  const settings = readCarveSettings(written);
  return { ...settings, isOn: carve !== undefined && settings.enabled };
}

/**
 * Who speaks while `bed` plays, outside its own group: those that it has made room for before, else whoever may be a voice.
 */
export function voicesOver(bed: TimelineElement, clips: readonly TimelineElement[]): TimelineElement[] {
  const over = heardOver(bed, clips);
  const { sources } = carveOf(bed);
  const known = over.filter(
    ({ audioGroup = '', domId = '' }) => sources.includes(domId) || sources.includes(audioGroup),
  );
  return known.length > 0 ? known : over.filter(mayBeVoice);
}

/** All that may be a voice while `bed` plays, and those that it has made room for, a group of sounds as one. */
export function voiceChoices(bed: Bed, clips: readonly TimelineElement[]) {
  const { sources } = carveOf(bed);
  const choices = new Map<string, { id: string; label: string; clips: TimelineElement[] }>();
  for (const clip of heardOver(bed, clips)) {
    const id = clip.audioGroup ?? clip.domId;
    if (id === undefined || (!sources.includes(id) && !mayBeVoice(clip))) continue;
    const label = (clip.audioGroup && clip.audioGroupLabel) || clip.label;
    const choice = choices.get(id) ?? { id, label, clips: [] };
    choices.set(id, choice);
    choice.clips.push(clip);
  }
  return [...choices.values()];
}

function heardOver(bed: Bed, clips: readonly TimelineElement[]): TimelineElement[] {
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
export async function duckUnder(
  projectId: string,
  bed: Bed,
  voices: readonly TimelineElement[],
  strength = carveOf(bed).strength,
) {
  const heard = async (clips: readonly TimelineElement[]) => {
    const sounds = await Promise.all(clips.map((clip) => heardOf(projectId, clip)));
    return sounds.flatMap((samples, at) => (samples ? [{ samples, offsetSeconds: clips[at]!.start - bed.start }] : []));
  };
  const [own, spoken] = await Promise.all([heard('members' in bed ? bed.members : [bed]), heard(voices)]);
  if (spoken.length === 0) throw new Refusal('No voice could be read to make room for.');
  const sources = [...new Set(voices.flatMap(({ audioGroup, domId }) => audioGroup ?? domId ?? []))];
  const settings: CarveSettings = { enabled: true, strength, sources };
  const { chain, automation } = await workOnSound(
    'makeRoomForVoice',
    { chain: readChain(bed.fxChain ?? null), automation: lanesOf(bed) },
    {
      voice: mixSamplesAt(spoken, RATE),
      bed: own.length > 0 ? mixSamplesAt(own, RATE) : null,
      rate: RATE,
      strength: settings.strength,
    },
  );
  return {
    [names.effects]: JSON.stringify(chain),
    [names.automation]: JSON.stringify(automation),
    [names.carve]: JSON.stringify(settings),
  };
}

/** The attributes of a sound that makes room no more. For whom it did, and how much, is kept for the next time. */
export function duckNoMore(bed: Bed): Record<string, string | null> {
  const { chain, automation } = takeBackRoom({ chain: readChain(bed.fxChain ?? null), automation: lanesOf(bed) });
  const { sources, strength } = carveOf(bed);
  return {
    [names.effects]: chain.nodes.length > 0 ? JSON.stringify(chain) : null,
    [names.automation]: automation.lanes.length > 0 ? JSON.stringify(automation) : null,
    [names.carve]: JSON.stringify({ enabled: false, sources, strength }),
  };
}

function lanesOf({ automation }: Pick<Bed, 'automation'>): AutomationFile {
  return automation ? parseAutomationFile(automation) : { version: 1, lanes: [] };
}

/** The attributes by which the loud and the soft passages of a clip come closer together. */
export async function evenOut(projectId: string, clip: TimelineElement) {
  const samples = await heardOf(projectId, clip);
  const documents = { chain: readChain(clip.fxChain ?? null), automation: lanesOf(clip) };
  const levelled = samples && (await workOnSound('applyLeveller', documents, { samples, rate: RATE }));
  if (!levelled) throw new Refusal('Nothing is heard in this clip that could be evened out.');
  return {
    [names.effects]: JSON.stringify(levelled.chain),
    [names.automation]: JSON.stringify(levelled.automation),
  };
}

/** Somebody may speak on one side alone. */
function mixed(channels: readonly Float32Array[]): Float32Array {
  if (channels.length === 1) return channels[0]!;
  return channels[0]!.map((_, at) => channels.reduce((sum, channel) => sum + channel[at]!, 0) / channels.length);
}

/** What is heard of a clip's recording, at the clip's own speed. Undefined where it has no sound that can be read. */
async function heardOf(projectId: string, clip: TimelineElement): Promise<Float32Array | undefined> {
  const path = pathOfFile(clip.src!);
  const sound = path && (await decodeSound(fileAddress(projectId, path), { rate: RATE }).catch(() => undefined));
  if (!sound || sound.channels.length === 0) return undefined;
  const channel = mixed(sound.channels);
  const { sourceOf } = clipClock(clip);
  const heard = new Float32Array(Math.round(clip.duration * RATE));
  for (let block = 0; block < heard.length; block += BLOCK) {
    const from = sourceOf(block / RATE) * RATE;
    const speed = (sourceOf((block + BLOCK) / RATE) * RATE - from) / BLOCK;
    for (let at = 0; at < BLOCK; at += 1) heard[block + at] = channel[Math.round(from + at * speed)] ?? 0;
  }
  return heard;
}
