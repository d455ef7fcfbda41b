/** When each sound of a film is heard, in seconds of the whole film. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { parseNumeric } from '../../contract/startExpression.ts';
import { createRuntimeStartTimeResolver } from '../../timing/startTimeResolver.ts';
import { positive } from '../../timing/timingWindow.ts';
import { isAudible, isHost } from '../elements.ts';
import { sceneOf, type Composition, type ReadProject } from './readProject.ts';

export interface AudibleClip {
  trackIndex: number;
  start: number;
  /** Infinity where only the file tells. */
  end: number;
  src: string;
}

interface Slot {
  start: number;
  end: number;
}

export function findAudibleClips({ compositions, has }: ReadProject): AudibleClip[] {
  const clips: AudibleClip[] = [];

  /** `origin` is when the file's own clock begins; `slot` is all that is heard of it. */
  const walkFile = ({ path, context }: Composition, origin: number, slot: Slot, chain: readonly string[]) => {
    const resolver = createRuntimeStartTimeResolver({
      documentRef: context.document,
      includeAuthoredTimingAttrs: true,
    });

    const windowOf = (element: HtmlElement, heard: Slot): Slot => {
      // What mounts a file says when it begins, not the file.
      const isGlobal = resolver.isRootGlobalMediaStartForElement(element);
      const own = element === context.root ? 0 : resolver.resolveMediaStartForElement(element);
      const start = own + (isGlobal ? 0 : origin);
      const end = start + (positive(resolver.resolveDurationForElement(element)) ?? Infinity);
      return { start: Math.max(start, heard.start), end: Math.min(end, heard.end) };
    };

    const walk = (parent: HtmlElement, heard: Slot) => {
      for (const element of parent.children) {
        const isSound = isAudible(element) && element.hasAttribute(ATTRIBUTE.start);
        const isAround = isHost(element);
        const window = isSound || isAround ? windowOf(element, heard) : heard;
        const track = isSound ? parseNumeric(element.getAttribute(ATTRIBUTE.trackIndex)) : null;
        if (track !== null && window.end > window.start) {
          clips.push({ trackIndex: Math.trunc(track), ...window, src: element.getAttribute('src') || 'unknown' });
        }
        const scene = isAround ? sceneOf(element, path, has) : null;
        const mounted = scene === null ? undefined : compositions.find((composition) => composition.path === scene);
        if (mounted && !chain.includes(mounted.path)) {
          const begins = origin + resolver.resolveClockZero(element);
          walkFile(mounted, begins, window, [...chain, mounted.path]);
        }
        walk(element, window);
      }
    };
    // From the top: a scene that is nothing but a template is parsed into the head.
    walk(context.page.documentElement, slot);
  };

  const [film] = compositions;
  if (film) walkFile(film, 0, { start: 0, end: Infinity }, [film.path]);
  return clips;
}
