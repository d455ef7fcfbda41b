import type { Seconds, Size } from '../units.ts';

/** A lesson as its file holds it. Each section but `makeIt` and `checks` may be missing, and its step with it. */
export interface Lesson {
  id: string;
  /** One of the learning path, or one about a single moment of the library. */
  kind: 'path' | 'moment';
  stage?: number;
  /** Its place within the stage. */
  order?: number;
  title: string;
  minutes?: number;
  momentId?: string;
  /** The folder of `starters` that its project begins as. */
  starter?: string;
  downloads?: LessonDownload[];

  intro?: { why: string; make: string; doneMeans: string[]; tip?: string };
  /** A short film that shows the idea, without sound. */
  explainer?: LessonVisual & { recap: string[] };
  /** The words that name what one sees. */
  nameIt?: { terms: LessonTerm[]; quiz: LessonQuestion[] };
  /** The shot to watch beside the words. */
  look?: LessonVisual;
  /** One question, answered by watching two clips side by side. */
  seeIt?: LessonQuestion & { clips: LabelledVisual[] };
  /** Clips with a fault each; the options are places and kinds of it. */
  fixIt?: { practice: LessonPractice[] };
  /** Its questions are for trying: Next does not wait for the right answers. */
  practiceOnly?: boolean;
  /** Three ways to ask for one shot. A line of the storyboard is "0–2 s: what happens". */
  askIt?: { vibe: string; vocabulary: string; storyboard: string[] };
  /** A request with blanks: `{name}` in `text` stands for the slot of that name. */
  fillIt?: { text: string; slots: { name: string; label: string; options: string[] }[] };
  makeIt: LessonPiece;
  /** What of the person's own belongs into it. */
  ownIt?: 'logo';
  traps?: string[];
  hints?: string[];
  /** The person writes the request alone: nothing is put into the message box. */
  unaided?: boolean;
  checks: LessonCheck[];
}

/** Addresses for pages: a short clip that loops, and its still. */
export interface LessonVisual {
  clip: string;
  poster: string;
  /** A sentence for who cannot see it. */
  alt: string;
}

export type LabelledVisual = LessonVisual & { label: string };

export interface LessonTerm {
  /** The word itself, as it is shown. */
  tag: string;
  plain: string;
  /** Where there is a clip for the word. */
  visual?: LessonVisual;
}

export interface LessonQuestion {
  ask: string;
  options: string[];
  /** The right one of `options`, from 0, as is a pick. */
  answer: number;
  explain?: string;
  /** By wrong pick. */
  misses?: Record<number, string>;
}

export type LessonPractice = LessonQuestion & {
  visual: LessonVisual;
  /** The request that the clip was made by, and the words of it that matter. */
  prompt?: string;
  marks?: string[];
  hints?: string[];
};

export interface LessonPiece {
  /** The request that the lesson proposes; empty where the person writes it. */
  prompt: string;
  /** What the person does before they send it, without an end to the sentence: "Click the title". */
  first?: string;
  targetDurationS: Seconds;
  size: Size;
  /** Facts of the piece, in words. */
  brief: { what?: string; length?: string; shape?: string; words?: string; look?: string; sound?: string };
  /** The piece is built in several requests, one upon the other. */
  layers?: LessonLayer[];
}

export interface LessonLayer {
  title: string;
  prompt: string;
  /** `text`: words of the prompt as they stand there. */
  notes: { text: string; means: string }[];
  /** What to look at when it is built. */
  lookAt: string;
}

export interface LessonCheck {
  id: string;
  type: string;
  params: Record<string, unknown>;
  /** One sentence: what it is for. */
  why: string;
  /** What to do when it fails. */
  fix?: string;
}

export interface LessonDownload {
  /** Where it lies in the project. */
  file: string;
  url: string;
  /** In lower case. */
  sha256: string;
  bytes: number;
}
