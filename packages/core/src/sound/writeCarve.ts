import { nodeParameterTarget, type AutomationFile, type LanePoint } from '../lanes/automation.ts';
import { freshNodeId, normalizeEffectParams, type ChainFile, type EffectNode } from '../lanes/effectChain.ts';
import { buildCarveLanes, buildDuckLane, pickCarveBands, thinned } from './carve.ts';
import { carveDuckParams } from './carveSettings.ts';

interface Documents {
  chain: ChainFile;
  automation: AutomationFile;
}

export interface RoomForVoice {
  /** All that is spoken, on the clock of the sound that makes room. */
  voice: Float32Array;
  /** Null where it could not be read: then it is cut in places, and not lowered as a whole. */
  bed: Float32Array | null;
  rate: number;
  strength: number;
}

/** The effects and lanes by which a sound makes room for a voice, in the place of those from before. */
export function makeRoomForVoice({ chain, automation }: Documents, room: RoomForVoice): Documents {
  const parameters = carveDuckParams(room.strength);
  const voice = room.bed ? room.voice.subarray(0, room.bed.length) : room.voice;
  const bands = pickCarveBands(voice, room.rate, parameters);
  const lanes = buildCarveLanes(voice, room.rate, bands);
  const duck = room.bed ? buildDuckLane(voice, room.bed, room.rate, parameters) : [];
  const made: { node: EffectNode; points: LanePoint[] }[] = [];
  const others = chain.nodes.filter(({ fromCarve }) => !fromCarve);
  const add = (type: 'peaking' | 'gain', params: Record<string, number>, points: LanePoint[]) => {
    const id = freshNodeId({ version: 1, nodes: [...others, ...made.map(({ node }) => node)] }, type);
    made.push({
      node: { type, id, enabled: true, params: normalizeEffectParams(type, params), fromCarve: true },
      points,
    });
  };
  for (const [index, { freq, q }] of bands.entries()) add('peaking', { frequency: freq, q }, lanes[index]!.points);
  if (duck.length > 0) add('gain', {}, duck);
  return {
    chain: { version: 1, nodes: [...made.map(({ node }) => node), ...others] },
    automation: withLanes(
      automation,
      chain.nodes.filter(({ fromCarve }) => fromCarve),
      made,
    ),
  };
}

/** The sound as it was before it made room for anybody; what the person has added stays. */
export function takeBackRoom({ chain, automation }: Documents): Documents {
  const made = chain.nodes.filter(({ fromCarve }) => fromCarve);
  return {
    chain: { version: 1, nodes: chain.nodes.filter(({ fromCarve }) => !fromCarve) },
    automation: withLanes(automation, made, []),
  };
}

/** Seconds over which the leveller listens; a word is shorter, a sentence longer. */
const PHRASE = 0.8;
const FARTHEST = 12;
const SILENCE = -50;

/** Evens out loud and soft passages. Null where nothing is heard. */
export function applyLeveller(
  { chain, automation }: Documents,
  { samples, rate }: { samples: Float32Array; rate: number },
  strength = 0.6,
): Documents | null {
  const hop = Math.round((PHRASE * rate) / 2);
  const levels = Array.from({ length: Math.ceil(samples.length / hop) }, (_, frame) => {
    const part = samples.subarray(Math.max(0, (frame - 1) * hop), (frame + 1) * hop);
    return 10 * Math.log10(part.reduce((sum, sample) => sum + sample ** 2, 0) / part.length);
  });
  const heard = levels.filter((level) => level > SILENCE).toSorted((one, other) => one - other);
  if (heard.length === 0) return null;
  const usual = heard[Math.floor(heard.length / 2)]!;
  let held = 0;
  const points = levels.map((level, frame) => {
    // Silence keeps the level of what was said before it, so that it does not swell.
    if (level > SILENCE) held = Math.min(FARTHEST, Math.max(-FARTHEST, (usual - level) * strength));
    return { t: Math.round(((frame * hop) / rate) * 1000) / 1000, v: Math.round(held * 10) / 10 };
  });
  const own = chain.nodes.find(({ fromLeveller }) => fromLeveller);
  const node: EffectNode = {
    type: 'gain',
    id: own?.id ?? freshNodeId(chain, 'gain'),
    label: 'Even Out Levels',
    enabled: true,
    params: normalizeEffectParams('gain', {}),
    fromLeveller: true,
  };
  const end = chain.nodes.at(-1)?.type === 'limiter' ? chain.nodes.length - 1 : chain.nodes.length;
  const nodes = own
    ? chain.nodes.flatMap((one) => (one === own ? [node] : one.fromLeveller ? [] : [one]))
    : chain.nodes.toSpliced(end, 0, node);
  return {
    chain: { version: 1, nodes },
    automation: withLanes(
      automation,
      chain.nodes.filter(({ fromLeveller }) => fromLeveller),
      [{ node, points: thinned(points) }],
    ),
  };
}

/** The lanes of `gone` go, and each of `made` gets its own on its gain. */
function withLanes(
  { lanes }: AutomationFile,
  gone: EffectNode[],
  made: { node: EffectNode; points: LanePoint[] }[],
): AutomationFile {
  const ended = gone.map(({ id }) => `node:${id}:`);
  return {
    version: 1,
    lanes: [
      ...lanes.filter(({ target }) => !ended.some((start) => target.startsWith(start))),
      ...made.map(({ node, points }) => ({ target: nodeParameterTarget(node.id!, 'gain'), points })),
    ],
  };
}
