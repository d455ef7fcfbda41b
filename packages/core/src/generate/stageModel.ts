/** A film as a list of elements on a stage of a fixed size, from which a page can be generated. */
import type { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { z } from 'zod';
import type { CanvasResolution } from '../facts/outputResolution.ts';
import type { ElementKeyframe } from './elementKeyframes.ts';

export const ZOOM_CONTAINER_ID = 'stage-zoom-container';
export const ZOOM_ATTR = 'data-zoom-keyframes';

export interface StageElement {
  id: string;
  type: 'text' | 'image' | 'video' | 'audio' | 'composition';
  /** Seconds. */
  startTime: number;
  duration: number;
  /** Pixels from where its kind stands by itself. */
  x?: number;
  y?: number;
  scale?: number;
  opacity?: number;
  /** The words of a text; the file of all others. */
  content: string;
  fontFamily?: string;
  /** More declarations of its own rule. */
  style?: Record<string, string>;
}

const zoomKeyframe = z.object({
  id: z.string(),
  time: z.number(),
  /** The focus is the point of the stage, in pixels, that comes to its middle. */
  zoom: z.object({ scale: z.number(), focusX: z.number(), focusY: z.number() }),
  ease: z.string().optional().catch(undefined),
});
export type ZoomKeyframe = z.infer<typeof zoomKeyframe>;

export interface StageFilm {
  compositionId: string;
  resolution: CanvasResolution;
  elements: readonly StageElement[];
  /** By element id. */
  keyframes?: Readonly<Record<string, readonly ElementKeyframe[]>>;
  zoomKeyframes?: readonly ZoomKeyframe[];
  customCss?: string;
}

export function readStageZoomKeyframes(page: HtmlDocument): ZoomKeyframe[] {
  try {
    const list: unknown = JSON.parse(page.getElementById(ZOOM_CONTAINER_ID)?.getAttribute(ZOOM_ATTR) ?? '[]');
    return Array.isArray(list) ? list.flatMap((entry) => zoomKeyframe.safeParse(entry).data ?? []) : [];
  } catch {
    return [];
  }
}
