import type { Seconds, Span } from '../units.ts';
import type { WordStretch } from '../words/wordStretch.ts';

/** A clip that is on during a stretch of the film. */
export interface ClipInRange extends Span {
  id: string;
  tag: string;
  track: number;
}

/** What a request to an agent is about. */
export type RequestTarget =
  | {
      kind: 'element';
      selector: string;
      label: string;
      start?: Seconds;
      /** Where it was clicked, in the pixels of its picture's own file. */
      imagePoint?: [number, number];
    }
  | { kind: 'elements'; items: { selector: string; label: string }[]; time?: Seconds }
  | { kind: 'slot'; track: number; start: Seconds }
  | (Span & { kind: 'range'; clips?: ClipInRange[] })
  | (WordStretch & Span & { kind: 'words'; clip?: string })
  | { kind: 'cuts'; cuts: Record<string, unknown>[] }
  | { kind: 'region'; elements: string[] };
