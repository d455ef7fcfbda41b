import { useEffect } from 'react';
import { create } from 'zustand';
import { colourName } from './colourName.ts';
import type { PosterColour } from './posterColours.data.ts';

interface PosterColours {
  /** The person has asked for them: only then all posters are loaded. */
  asked: boolean;
  /** By the poster's address, for as long as the page lives. */
  found: ReadonlyMap<string, PosterColour>;
}

const usePosterColours = create<PosterColours>(() => ({ asked: false, found: new Map() }));

const side = 16;
const atOnce = 4;
const tellEveryMs = 250;

const begun = new Set<string>();
let waiting: string[] = [];
let busy = 0;
let fresh: [string, PosterColour][] = [];
let telling: ReturnType<typeof setTimeout> | undefined;

export const askForColours = () => usePosterColours.setState({ asked: true });

/** The colours of these and all others, as far as they are known. Those that come later are looked at too. */
export function useColoursOf(addresses: readonly string[]) {
  const { asked, found } = usePosterColours();
  useEffect(() => {
    if (asked) readPosterColours(addresses);
  }, [addresses, asked]);
  return found;
}

function readPosterColours(addresses: readonly string[]): void {
  waiting = [...waiting, ...new Set(addresses.filter((address) => !begun.has(address)))];
  for (const address of waiting) begun.add(address);
  while (busy < atOnce && waiting.length > 0) void work();
}

async function work() {
  busy++;
  for (let address = waiting.shift(); address !== undefined; address = waiting.shift()) {
    const colour = await readPoster(address);
    if (colour) tell(address, colour);
  }
  busy--;
}

/** Many at a time: every change is a new list of ideas. */
function tell(address: string, colour: PosterColour) {
  fresh.push([address, colour]);
  telling ??= setTimeout(() => {
    telling = undefined;
    usePosterColours.setState(({ found }) => ({ found: new Map([...found, ...fresh]) }));
    fresh = [];
  }, tellEveryMs);
}

/** The colour that a poster has on the whole; nothing where its host does not let it be read. */
async function readPoster(address: string): Promise<PosterColour | undefined> {
  const poster = Object.assign(new Image(), { crossOrigin: 'anonymous', src: address });
  try {
    await poster.decode();
    await new Promise((idle) => requestIdleCallback(idle, { timeout: 500 }));
    const canvas = new OffscreenCanvas(side, side).getContext('2d', { willReadFrequently: true })!;
    canvas.drawImage(poster, 0, 0, side, side);
    const { data } = canvas.getImageData(0, 0, side, side);
    const sums = [0, 0, 0];
    for (let at = 0; at < data.length; at++) if (at % 4 < 3) sums[at % 4]! += data[at]!;
    const [red, green, blue] = sums.map((sum) => sum / side ** 2) as [number, number, number];
    return colourName(red, green, blue);
  } catch {
    return undefined;
  }
}
