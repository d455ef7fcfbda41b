import type { Box, Point } from '../units.ts';

/** An element as the stage shows it at one moment. Two lists of them tell what an edit has done. */
export interface StageElement {
  /** Its edit id; without one, its way from the body by places: "2>0" is the first child of the third. */
  key: string;
  vnaId: string | null;
  id: string | null;
  tag: string;
  /** The key of what it lies in; null right below the body. */
  parent: string | null;
  /** Its own words, without those of its children. */
  text: string;
  box: Box;
  fontSize: string;
  color: string;
  background: string;
  /** It has its place from its styles, not from what stands beside it. */
  placed: boolean;
}

/** What is left of an element that the next text of its film has no more: enough to show it going. */
export interface Remains {
  html: string;
  styles: [property: string, value: string][];
}

/** The stage before a change. A film that is loaded anew is handed what the one before it has noted. */
export interface StageNote {
  elements: StageElement[];
  /** By key. */
  remains: Record<string, Remains>;
}

/** One change that can be seen happening once more. */
export interface StageAct {
  kind: 'moved' | 'recoloured' | 'resized' | 'retexted' | 'added' | 'removed';
  /** Of the element, and of what it lies in, nearest first. */
  keys: string[];
  id: string | null;
  /** Where it begins, and where it has come to. */
  from: Box;
  to: Box;
  /** Characters that are typed. */
  chars: number;
}

/** How far an act is, from 0 to 1, and which way the hand has come. */
export interface ActDraw {
  progress: number;
  heading: Point;
}
