import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { groupKey } from './groups.ts';
import { groupOf, lanesOf, type MediaClip } from './mediaClips.ts';
import { buildEffects, type EffectChain } from './soundEffects.ts';
import type { RuntimeState } from './state.ts';

/** From a source through the effects of an element. */
interface Way<End extends AudioNode> {
  /** What its effects were made from. */
  written?: string;
  source: AudioNode;
  effects?: EffectChain;
  end: End;
}
/** Ends in its meter. `group`: the name of its group; none for all that is in no group. */
type Bus = Way<AnalyserNode> & { group: string | undefined };
/** Ends in what makes it louder than its file. */
type Routed = Way<GainNode>;

/**
 * Plays sound through the browser's audio graph where an element alone cannot: louder than the file, through effects, or
 * measured. All other media stay as they are, since the graph costs a little time on its way to the ear.
 */
export function createSoundGraph(state: RuntimeState) {
  let context: AudioContext | undefined;
  let master: AnalyserNode | undefined;
  let takesAll = false;
  const buses = new Map<string, Bus>();
  const routed = new Map<HTMLMediaElement, Routed>();

  const busOf = (element: Element): Bus => {
    const group = element.getAttribute(names.audioGroup) || undefined;
    // Sounds share a name before anything is set for all of them, and keep their way when that comes.
    const key = group ? groupKey(groupOf(element) ?? element, group) : '';
    let bus = buses.get(key);
    if (!bus) {
      bus = { group, source: new GainNode(context!), end: new AnalyserNode(context!) };
      bus.end.connect(master!);
      buses.set(key, bus);
    }
    return bus;
  };

  /** Until the person has pressed something the browser may keep a graph from running, and media in it stand still. */
  const isRunning = () => {
    context ??= new AudioContext();
    if (context.state === 'suspended') void context.resume();
    return context.state === 'running';
  };

  const route = (element: HTMLMediaElement): Routed => {
    context ??= new AudioContext();
    if (!master) {
      master = new AnalyserNode(context);
      master.connect(context.destination);
    }
    const source = new MediaElementAudioSourceNode(context, { mediaElement: element });
    const made = { source, end: new GainNode(context) };
    made.end.connect(busOf(element).source);
    routed.set(element, made);
    return made;
  };

  /** Effects that have been changed meanwhile take the place of the old ones. */
  const effectsOf = (element: Element | null, way: Bus | Routed): EffectChain => {
    const chain = element?.getAttribute(names.effects) ?? null;
    const written = `${chain} ${element?.getAttribute(names.automation)}`;
    if (way.effects && written === way.written) return way.effects;
    const effects = buildEffects(context!, chain, element ? lanesOf(element) : []);
    way.effects?.output.disconnect();
    way.source.disconnect();
    way.source.connect(effects.input);
    effects.output.connect(way.end);
    Object.assign(way, { written, effects });
    return effects;
  };

  const isNeeded = (element: HTMLMediaElement, volume: number) =>
    takesAll ||
    volume > 1 ||
    element.hasAttribute(names.effects) ||
    groupOf(element)?.hasAttribute(names.effects) === true;

  return {
    /** `volume` may be above 1; the element itself has been given what it can do. */
    follow({ element, begun }: MediaClip, volume: number, time: number) {
      // Sound from another server that has not allowed it would fall silent in the graph.
      const mayRoute = state.isPlaying && !state.webAudioMediaDisabled && element.crossOrigin !== null;
      let way = routed.get(element);
      if (!way && mayRoute && isNeeded(element, volume) && isRunning()) way = route(element);
      if (!way) return;
      way.end.gain.value = Math.max(1, volume);
      effectsOf(element, way).follow(time - begun);
      effectsOf(groupOf(element), busOf(element)).follow(time);
      if (state.isPlaying) isRunning();
    },
    /** The loudest sample of the last moment, by group; 1 is the most that can be played; measured from the first call on. */
    levels(): { groups: Record<string, number>; master: number } {
      takesAll = true;
      const groups: Record<string, number> = {};
      for (const { group, end } of buses.values())
        if (group !== undefined) groups[group] = Math.max(groups[group] ?? 0, levelOf(end));
      return { groups, master: master ? levelOf(master) : 0 };
    },
    /** From now on all sound that can be read takes this way. */
    takeAll() {
      takesAll = true;
    },
    stop: () => void context?.close(),
  };
}

export type SoundGraph = ReturnType<typeof createSoundGraph>;

function levelOf(meter: AnalyserNode): number {
  const samples = new Float32Array(meter.fftSize);
  meter.getFloatTimeDomainData(samples);
  return samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);
}

const madeReadable = new WeakSet<HTMLMediaElement>();

/** Lets the graph read the sound of the film's own files. Set before the element begins to load. */
export function makeReadable(element: HTMLMediaElement) {
  const src = element.getAttribute('src');
  if (src === null || element.crossOrigin !== null || new URL(src, element.baseURI).host !== location.host) return;
  element.crossOrigin = 'anonymous';
  madeReadable.add(element);
}

/** A server that forbids reading may still let the file be played. Answers whether that is tried now. */
export function playUnread(element: HTMLMediaElement): boolean {
  if (!madeReadable.delete(element)) return false;
  element.removeAttribute('crossorigin');
  element.load();
  return true;
}
