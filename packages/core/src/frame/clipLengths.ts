import { rememberSeconds, sourceSeconds } from '../runtime/mediaLoading.ts';
import { realTime } from '../runtime/realTime.ts';
import type { Runtime } from '../runtime/runtime.ts';

/** For the head of a file to arrive. Milliseconds. */
const LONGEST = 10_000;

const isKnown = (element: HTMLMediaElement) => sourceSeconds(element) !== undefined;

/**
 * A sound is loaded when the film comes near to it, but a hand may draw it out before that, and must not get beyond its end.
 * So the heads of such files are read, one after another: what is seen and heard now comes first.
 */
export function createClipLengths({ stage, whenReady }: Pick<Runtime, 'stage' | 'whenReady'>, learned: () => void) {
  const read = new Map<string, number>();
  let last = whenReady();

  async function learn(elements: readonly HTMLMediaElement[]) {
    for (const element of elements) {
      const { src } = element;
      if (!src || isKnown(element)) continue;
      if (!read.has(src)) read.set(src, await readSeconds(element));
      if (element.src === src) rememberSeconds(element, read.get(src));
    }
    if (elements.some(isKnown)) learned();
  }

  return () => {
    const unknown = stage
      .windows()
      .map(({ element }) => element)
      .filter((element) => element instanceof HTMLMediaElement && !isKnown(element)) as HTMLMediaElement[];
    if (unknown.length > 0) last = last.then(() => learn(unknown));
  };
}

/** NaN where the file does not say. */
function readSeconds({ localName, ownerDocument, src }: HTMLMediaElement): Promise<number> {
  const reader = ownerDocument.createElement(localName) as HTMLMediaElement;
  return new Promise((resolve) => {
    const end = () => {
      realTime.clearTimeout(timer);
      resolve(reader.duration);
      reader.removeAttribute('src');
      reader.load(); // lets go of the file
    };
    const timer = realTime.setTimeout(end, LONGEST);
    for (const event of ['loadedmetadata', 'error']) reader.addEventListener(event, end, { once: true });
    reader.preload = 'metadata';
    reader.src = src;
  });
}
